import { hostReferenceMedia } from '@/models/media/hosting';
import type { UploadKind } from '@/models/media/uploadService';

const names: Record<UploadKind, string> = { image: '图片', video: '视频', audio: '音频' };

/** The web address of a medium that leaves with a work; a local one is uploaded. */
export async function hostMedium(url: unknown, kind: UploadKind): Promise<string> {
  if (typeof url !== 'string' || !url) {
    throw new Error(
      `分享失败：这个节点的${names[kind]}里有一格是空的（可能是某次生成失败留下的空位）。请删掉该空位或重新生成后再分享。`,
    );
  }
  const [hosted = url] = await hostReferenceMedia([url], { kind });
  if (!/^https?:\/\//.test(hosted)) throw new Error(`这个节点的${names[kind]}无法上传，请重新生成后再分享`);
  return hosted;
}

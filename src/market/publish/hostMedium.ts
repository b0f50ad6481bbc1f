import { failedAt } from '@/common/errors';
import { mediaKindLabels } from '@/common/mediaTypes';
import { hostReferenceMedia } from '@/models/media/hosting';
import type { UploadKind } from '@/models/media/uploadService';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';

/**
 * A lasting web address for a medium that leaves with a work. What still lies with a model's provider is fetched first:
 * such links expire, and its buyers would get nothing.
 */
export async function hostMedium(url: string, kind: UploadKind): Promise<string> {
  const stored = await persistLibraryMedia(url, kind).catch(error => {
    throw failedAt(`无法读取这个节点的${mediaKindLabels[kind]}，请重新生成后再分享`, error);
  });
  const [hosted = ''] = await hostReferenceMedia([stored], { kind, isForPeople: true });
  return hosted;
}

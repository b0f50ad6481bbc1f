import { originalityAfterPersist } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { isWebAddress } from '@/models/media/loadMedia';
import { platformHost } from '@/platform/platformHost';
import { fileStorageService } from '@/storage/fileStorage';
import { slotResultId } from '../runner/resultIds';
import type { RunNodes } from '../runner/runNodes';
import { generateAndSaveThumbnail, saveToFileSystem } from './mediaFiles';
import { fieldHolding } from './resultHandler';
import { downloadHeadersOf, unstoredMedia } from './unstoredMedia';

interface RemoteMedium {
  kind: 'image' | 'video' | 'audio';
  url: string;
  slot?: number;
}

/** The media of a node that still lie on somebody's server, or came with the answer and could not be stored. */
export function collectRemoteMedia({
  images = [],
  image,
  video,
  audio,
  mediaUnstored,
}: CanvasNodeData): RemoteMedium[] {
  const media: RemoteMedium[] = [
    ...images.map((url, slot) => ({ kind: 'image' as const, url, slot })),
    { kind: 'image', url: image ?? '' },
    { kind: 'video', url: video ?? '' },
    { kind: 'audio', url: audio ?? '' },
  ];
  return media.filter(({ url }) => isWebAddress(url) || (mediaUnstored && url.startsWith('data:')));
}

const wording = { desktop: { verb: '保存', place: '本地' }, web: { verb: '同步', place: '云端' } };

interface Collaborators {
  nodes: RunNodes;
  persistAudioToNode(nodeId: string, url: string): Promise<boolean>;
  saveSoon(): void;
}

export function createNodeMediaSaver({ nodes, persistAudioToNode, saveSoon }: Collaborators) {
  async function save(
    nodeId: string,
    { kind, url, slot }: RemoteMedium,
  ): Promise<{ success: boolean; error?: string }> {
    if (kind === 'audio') return { success: await persistAudioToNode(nodeId, url) };
    const resultId = slot === undefined ? nodeId : slotResultId(nodeId, slot);
    const headers = downloadHeadersOf(url, nodes.read(nodeId)?.apiModel);
    const saved = await saveToFileSystem(resultId, url, kind, headers);
    if (!saved.success) return saved;
    unstoredMedia.forget(url);
    const { assetUrl, localFilePath, hash } = saved;
    const cover = kind === 'video' ? await generateAndSaveThumbnail(saved, kind) : {};
    const data = nodes.read(nodeId);
    const field = fieldHolding(data, url, kind, slot);
    if (!data || !field) return saved;
    const originality = originalityAfterPersist(nodeId, data);
    nodes.write(nodeId, {
      [field]: assetUrl,
      localFilePath,
      hash,
      ...cover,
      ...(slot === undefined && isWebAddress(url) && { sourceUrl: url }),
      ...(originality && { originality }),
    });
    return saved;
  }

  /** The node's command that fetches its remote media. True when all of them are stored. */
  return function saveNodeMediaLocally(
    nodeId: string,
    data: CanvasNodeData,
    { silent = false } = {},
  ): Promise<boolean> {
    const { verb, place } = wording[platformHost.kind];
    const tell = (level: 'info' | 'success' | 'warning' | 'error', text: string) => {
      if (!silent) toast[level](text);
      return level === 'success';
    };
    return nodes.during(nodeId, async () => {
      if (!fileStorageService.isFileSystemAvailable()) return tell('warning', '保存到本地需要桌面版应用。');
      const media = collectRemoteMedia(data);
      const total = media.length;
      if (total === 0) return tell('info', `该节点没有需要${verb}的远程媒体。`);
      const doing = total > 1 ? `${verb} ${total} 项到${place}` : `${verb}到${place}`;
      tell('info', `正在${doing}…`);

      const failures: (string | undefined)[] = [];
      for (const medium of media) {
        const { success, error } = await save(nodeId, medium);
        if (!success) failures.push(error);
      }
      const saved = total - failures.length;
      nodes.write(nodeId, { mediaUnstored: failures.length > 0 || undefined });
      if (saved > 0) saveSoon();
      if (saved === total) return tell('success', `已${doing}`);
      if (saved > 0) return tell('warning', `部分${verb}成功（${saved}/${total}），失败项可稍后重试`);
      const reason = failures.find(Boolean);
      return tell(
        'error',
        `${verb}到${place}失败${reason ? `：${reason}` : '，远程链接可能已过期，请检查网络后重试。'}`,
      );
    });
  };
}

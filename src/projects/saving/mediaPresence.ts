import { mapList } from '@/canvas/model/lists';
import { withData } from '@/canvas/model/nodeData';
import { primaryMediaFields } from '@/canvas/model/nodeFields';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isLocalAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';

const log = createLog('mediaPresence');

const isLocal = (value: unknown): value is string => typeof value === 'string' && isLocalAssetUrl(value);

function mainMediaOf(data: CanvasNodeData): string[] {
  const images = Array.isArray(data.images) ? data.images : [];
  return [...primaryMediaFields.map(field => data[field]), ...images].filter(isLocal);
}

/** False while the disk that holds the user's media is away. */
export async function isStorageRootReachable(): Promise<boolean> {
  const root = await resolveStorageRoot();
  const check = root && (await platformMedia().checkDirectory?.(root));
  return !check || check.accessible;
}

/**
 * Marks the nodes whose media are gone and takes the mark from those whose media are back. What is undetermined (it may
 * still come from the cloud) leaves a mark as it is.
 */
export function applyMediaPresence(
  nodes: CanvasNode[],
  missing: ReadonlySet<string>,
  undetermined: ReadonlySet<string> = new Set(),
): CanvasNode[] {
  return mapList(nodes, node => {
    const data = node.data as CanvasNodeData | undefined;
    if (!data) return node;
    const media = mainMediaOf(data);
    const isMissing =
      media.some(url => missing.has(url)) ||
      (data.mediaMissing === true && media.some(url => undetermined.has(url)));
    const hasLostThumbnail = typeof data.thumbnail === 'string' && missing.has(data.thumbnail);
    if (isMissing === (data.mediaMissing === true) && !hasLostThumbnail) return node;
    return withData(node, {
      mediaMissing: isMissing || undefined,
      ...(hasLostThumbnail && { thumbnail: undefined }),
    });
  });
}

/** Asks the host which of the canvas's media files are there. */
export async function checkMediaPresence(nodes: CanvasNode[]): Promise<CanvasNode[]> {
  const { checkAssetFiles } = platformMedia();
  if (!platformHost.capabilities.localFiles || !checkAssetFiles) return nodes;
  const media = new Set<string>();
  const thumbnails = new Set<string>();
  for (const { data } of nodes as { data?: CanvasNodeData }[]) {
    for (const url of data ? mainMediaOf(data) : []) media.add(url);
    if (isLocal(data?.thumbnail)) thumbnails.add(data.thumbnail);
  }
  const urls = [...new Set([...media, ...thumbnails])];
  try {
    const answers = urls.length > 0 ? await checkAssetFiles(urls) : [];
    if (!Array.isArray(answers) || answers.length !== urls.length) return nodes;
    const missing = new Set(urls.filter((_, index) => answers[index] === false));
    // Thumbnails are gone for good once they are dropped, so not while the whole disk is only unplugged.
    if (missing.size > 0 && !(await isStorageRootReachable())) {
      for (const url of thumbnails) if (!media.has(url)) missing.delete(url);
    }
    return applyMediaPresence(nodes, missing, new Set(urls.filter((_, index) => answers[index] === null)));
  } catch (error) {
    log.warn('check-asset-files failed, skip:', error);
    return nodes;
  }
}

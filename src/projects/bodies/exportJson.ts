import { isAssetReference } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { readAssetAsBlob } from '@/storage/media/assetBytes';
import { withoutTraces } from '../packages/foreignNodes';
import type { StudioProject } from '../records';

const log = createLog('exportProject');

async function embedBlob(value: unknown): Promise<unknown> {
  const isBlobUrl = typeof value === 'string' && value.startsWith('blob:');
  return isBlobUrl ? blobToDataUrl(await (await fetch(value)).blob()) : value;
}

async function embedThumbnail(thumbnail: string): Promise<string | undefined> {
  if (!isAssetReference(thumbnail)) return thumbnail;
  try {
    const { blob, error } = await readAssetAsBlob(thumbnail, 'image/png');
    if (!blob) throw new Error(error);
    return await blobToDataUrl(blob);
  } catch (error) {
    log.warn('Failed to export thumbnail as base64:', error);
    return undefined;
  }
}

/** The project as one JSON text. Thumbnails and what only this page can read travel in it, other media as addresses. */
export async function exportProjectJson(project: StudioProject): Promise<string> {
  const nodes = await Promise.all(
    project.nodes.map(withoutTraces).map(async node => {
      if (node.type === 'group' || !node.data) return node;
      const { thumbnail, image, video, ...data } = node.data;
      const embedded = {
        image: await embedBlob(image),
        video: await embedBlob(video),
        thumbnail: thumbnail && (await embedThumbnail(thumbnail)),
      };
      return { ...node, data: { ...data, ...embedded } };
    }),
  );
  return JSON.stringify({ ...project, savedBy: undefined, nodes }, null, 2);
}

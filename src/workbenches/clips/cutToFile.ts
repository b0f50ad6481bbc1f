import { toAssetUrl } from '@/common/assetUrl';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { askMediaJob, canEditMedia } from '@/storage/media/hostJobs';
import { requireStorageRoot } from './storageRoot';

export interface CutRequest extends TimeRange {
  videoUrl: string;
  /** The beginning of the file's name: "reshoot-" and the id of the node. */
  name: string;
}

export const canCut = (): boolean => canEditMedia('trimVideo');

/** Cuts a piece of a film into a file of its own. Fails with a text for the user. */
export async function cutToFile({ videoUrl, start, end, name }: CutRequest) {
  await requireStorageRoot();
  const { path } = await askMediaJob('trimVideo', rootPath => ({
    videoUrl,
    startTime: start,
    endTime: end,
    output: { rootPath, filename: `${name}-${Date.now()}.mp4` },
  }));
  if (!path) throw new Error('裁剪失败');
  return { path, url: toAssetUrl(path) };
}

import { type FrameRequest, videoFrameCache } from '../../media/video/videoFrameCache';
import { type MediaTime, mediaTimeToSeconds, TICKS_PER_SECOND } from '../../model/time';
import { type RootNode, VideoNode, type VideoParams } from '../../render/tree/nodes';
import { sourceTimeAt } from '../../render/tree/pictures';

export const PREFETCH_LOOKAHEAD: MediaTime = 3 * TICKS_PER_SECOND;

/** Whether two clips run on as after a split: the decoder gets to the later one by playing the earlier one. */
function runsInto(earlier: VideoParams, later: VideoParams): boolean {
  const end = earlier.timeOffset + earlier.duration;
  return end === later.timeOffset && Math.abs(sourceTimeAt(earlier, end) - later.trimStart) <= 1;
}

/** For each decoder, the first frame of the next clip that it can't get to by playing on. */
export function collectPrefetchTargets({
  node,
  time,
  lookahead,
}: {
  node: RootNode;
  time: MediaTime;
  lookahead: MediaTime;
}): FrameRequest[] {
  const near = node.children
    .filter(child => child instanceof VideoNode)
    .map(({ params }) => params)
    .filter(({ timeOffset, duration }) => timeOffset + duration > time && timeOffset <= time + lookahead)
    .sort((a, b) => a.timeOffset - b.timeOffset);
  const targets = new Map<string, FrameRequest>();
  for (const clip of near) {
    const { decoderKey: mediaId, file, timeOffset, trimStart } = clip;
    if (timeOffset <= time || targets.has(mediaId)) continue;
    if (near.some(other => other.decoderKey === mediaId && runsInto(other, clip))) continue;
    targets.set(mediaId, { mediaId, file, time: mediaTimeToSeconds({ time: trimStart }) });
  }
  return [...targets.values()];
}

export function warmUpcomingFilms(node: RootNode, time: MediaTime): void {
  for (const target of collectPrefetchTargets({ node, time, lookahead: PREFETCH_LOOKAHEAD }))
    videoFrameCache.warm(target);
}

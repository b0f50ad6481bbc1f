import type { ElementRef } from '../../../model/elements';
import type { MediaTime } from '../../../model/time';
import { findTrack, type SceneTracks } from '../../../model/tracks';
import { findSeamNearTime, listSeams, type SeamRef } from '../../../timeline/transitions/seams';

export type TransitionTarget = SeamRef & { trackId: string };

const targetAt = (trackId: string, { leftElementId, rightElementId }: SeamRef) => ({
  trackId,
  leftElementId,
  rightElementId,
});

/** The seam at the right end of a selected clip, else the main track's seam near the playhead. */
export function findTransitionTarget({
  tracks,
  selectedElements,
  playheadTime,
  tolerance,
}: {
  tracks: SceneTracks;
  selectedElements: readonly ElementRef[];
  playheadTime: MediaTime;
  tolerance: MediaTime;
}): TransitionTarget | null {
  for (const { trackId, elementId } of selectedElements) {
    const track = findTrack(tracks, trackId);
    const seam =
      track?.type === 'video' &&
      listSeams({ track }).find(({ leftElementId }) => leftElementId === elementId);
    if (seam) return targetAt(trackId, seam);
  }
  const seam = findSeamNearTime({ track: tracks.main, time: playheadTime, tolerance });
  return seam && targetAt(tracks.main.id, seam);
}

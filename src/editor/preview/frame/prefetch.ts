/*
 * Looks a short way ahead of a given time for video clips that are about to start, and warms the
 * frame cache at the source position where each one begins. Choosing the targets is kept apart
 * from looking up their files, so the choice depends on nothing but the tracks and the times.
 */
import type { EditorCore } from '../../core/EditorCore';
import { videoFrameCache } from '../../media/video/videoFrameCache';
import { type MediaTime, mediaTimeToSeconds, TICKS_PER_SECOND } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';

export const PREFETCH_LOOKAHEAD: MediaTime = 1.5 * TICKS_PER_SECOND;

interface PrefetchTarget {
  mediaId: string;
  sourceStartSeconds: number;
}

/** The films that are about to start, each once. */
export function collectPrefetchTargets({
  tracks,
  time,
  lookahead,
}: {
  tracks: SceneTracks;
  time: MediaTime;
  lookahead: MediaTime;
}): PrefetchTarget[] {
  const targets = new Map<string, PrefetchTarget>();
  // The main track comes first, so a film used twice in the window is warmed for the first clip
  // found, not the earliest.
  for (const track of [tracks.main, ...tracks.overlay]) {
    if (track.type !== 'video' || track.hidden) continue;
    for (const element of track.elements) {
      if (element.type !== 'video' || targets.has(element.mediaId)) continue;
      const { mediaId, startTime, trimStart } = element;
      // With 1.5 s of lookahead at 4 s, a clip starting at 5.5 s counts, but one starting at 4 s
      // doesn't.
      if (startTime > time && startTime <= time + lookahead)
        targets.set(mediaId, { mediaId, sourceStartSeconds: mediaTimeToSeconds({ time: trimStart }) });
    }
  }
  return [...targets.values()];
}

export function warmUpcomingFilms({ timeline, media }: EditorCore, time: MediaTime): void {
  const tracks = timeline.getTracks();
  if (!tracks) return;
  for (const { mediaId, sourceStartSeconds } of collectPrefetchTargets({
    tracks,
    time,
    lookahead: PREFETCH_LOOKAHEAD,
  })) {
    const file = media.getAssets().find(({ id }) => id === mediaId)?.file;
    if (file) videoFrameCache.warm({ mediaId, file, time: sourceStartSeconds });
  }
}

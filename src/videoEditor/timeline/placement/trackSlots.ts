import { clamp } from '../../model/numbers';
import { listTracks, type SceneTracks, type TimelineTrack, type TrackType } from '../../model/tracks';

// A slot is the display index that a new track will have. Pictures lie above the main track, sound below it.

export type InsertPosition = 'above' | 'below';

export function resolveNewTrackSlot({
  tracks,
  trackType,
  preferredIndex,
  direction,
}: {
  tracks: SceneTracks;
  trackType: TrackType;
  preferredIndex: number;
  direction: InsertPosition;
}): { insertIndex: number; insertPosition: InsertPosition } {
  const mainIndex = tracks.overlay.length;
  const row = clamp(preferredIndex, 0, mainIndex + tracks.audio.length);
  const insertIndex = direction === 'above' ? row : row + 1;
  if (trackType === 'audio' && row <= mainIndex)
    return { insertIndex: mainIndex + 1, insertPosition: 'below' };
  if (trackType !== 'audio' && insertIndex > mainIndex)
    return { insertIndex: mainIndex, insertPosition: 'above' };
  return { insertIndex, insertPosition: direction };
}

/**
 * Where a new track opens. Texts lie on top, shapes behind all of them, and an effect just above the films there: it acts
 * on all that is below it. Sound goes to the end.
 */
export function defaultTrackSlot(tracks: SceneTracks, trackType: TrackType): number {
  const list = listTracks(tracks);
  const belowTexts = list.findLastIndex(track => track.type === 'text') + 1;
  switch (trackType) {
    case 'audio':
      return list.length;
    case 'text':
      return 0;
    case 'graphic':
      return belowTexts;
    default:
      return list.findIndex((track, index) => track.type === 'video' && index >= belowTexts);
  }
}

/** A slot on the wrong side of the main track counts as the one next to it. */
export function insertTrack(tracks: SceneTracks, track: TimelineTrack, insertIndex: number): SceneTracks {
  return track.type === 'audio'
    ? {
        ...tracks,
        audio: tracks.audio.toSpliced(Math.max(0, insertIndex - tracks.overlay.length - 1), 0, track),
      }
    : { ...tracks, overlay: tracks.overlay.toSpliced(Math.max(0, insertIndex), 0, track) };
}

/** The main track is layer 1, the top track layer `count`. Sound is no layer. */
export function getTrackLayer(
  tracks: SceneTracks,
  trackId: string,
): {
  level: number | null;
  count: number;
} {
  const layers = [...tracks.overlay, tracks.main];
  const index = layers.findIndex(track => track.id === trackId);
  return { level: index < 0 ? null : layers.length - index, count: layers.length };
}

import { isSpokenCaption } from '../../model/captions';
import { elementEnd, type TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { elementHasSound, elementVolumeDb, isElementMuted } from '../../model/sound';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';

/** Music and atmosphere under speech are turned down at least this far. */
const BACKGROUND_DB = -6;

const isLoud = (element: TimelineElement) =>
  !isElementMuted({ element }) && elementVolumeDb({ element }) > BACKGROUND_DB;

/**
 * By caption, the sound on an audio track that speaks it. The two are never torn apart. Where the film itself can be
 * heard, it speaks: the sounds under it are music and effects.
 */
export function findVoices(
  { main, audio, overlay }: SceneTracks,
  mediaAssets: readonly MediaAsset[],
): Map<string, TimelineElement> {
  const heardOn = (tracks: readonly TimelineTrack[]) =>
    tracks.filter(track => !track.muted).flatMap(track => track.elements.filter(isLoud));
  const films = heardOn([main]).filter(element => elementHasSound({ element, mediaAssets }));
  const sounds = heardOn(audio).sort((a, b) => b.startTime - a.startTime);
  const captions = overlay.flatMap(track => track.elements).filter(isSpokenCaption);
  return new Map(
    captions.flatMap(({ id, startTime }) => {
      const isHeard = (clip: TimelineElement) => clip.startTime <= startTime && startTime < elementEnd(clip);
      // The one that began last: speech lies over music.
      const voice = films.some(isHeard) ? undefined : sounds.find(isHeard);
      return voice ? [[id, voice]] : [];
    }),
  );
}

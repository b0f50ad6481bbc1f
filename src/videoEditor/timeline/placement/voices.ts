import { isCaption } from '../../model/captions';
import { elementEnd, type TimelineElement } from '../../model/elements';
import { elementVolumeDb, isElementMuted } from '../../model/sound';
import type { SceneTracks } from '../../model/tracks';

/** Music and atmosphere under speech are turned down at least this far. */
const BACKGROUND_DB = -6;

/** By caption, the sound on an audio track that speaks it. The two are never torn apart. */
export function findVoices({ audio, overlay }: SceneTracks): Map<string, TimelineElement> {
  const sounds = audio
    .filter(track => !track.muted)
    .flatMap(track => track.elements)
    .filter(element => !isElementMuted({ element }) && elementVolumeDb({ element }) > BACKGROUND_DB)
    .sort((a, b) => b.startTime - a.startTime);
  const captions = overlay.flatMap(track => track.elements).filter(isCaption);
  return new Map(
    captions.flatMap(({ id, startTime }) => {
      // The one that began last: speech lies over music.
      const voice = sounds.find(sound => sound.startTime <= startTime && startTime < elementEnd(sound));
      return voice ? [[id, voice]] : [];
    }),
  );
}

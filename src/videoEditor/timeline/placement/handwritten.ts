import { isHandwrittenCaption } from '../../model/captions';
import { type Hold, sortElements, type TimelineElement } from '../../model/elements';
import { elementVolumeDb, isElementMuted } from '../../model/sound';
import { mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { findCarrier, isUnder, type Place, rateOf, takeOf } from './holds';
import { byId } from './mainTrack';
import { isOverCuts } from './overCuts';
import { findSpeaker, isSpeech, isVoice, type Speaker } from './speakers';
import { isLongSpeech } from './wholeSounds';

// What a caption written by hand says is known to nobody. Who speaks under it tells for whom it was written.

const listHeard = (caption: TimelineElement, speakers: readonly Speaker[]) =>
  speakers.filter(({ clip }) => isUnder(clip, caption));

const maySpeak = (sound: TimelineElement) => sound.type === 'audio' && isSpeech(sound) !== false;

export const hasSpeech = ({ audio }: SceneTracks) => audio.some(({ elements }) => elements.some(maySpeak));

/** Whether speech is muted, and none is heard under a caption. Who writes one there makes a silent version of the film. */
export function isInSilentVersion(caption: Place, { audio }: SceneTracks): boolean {
  const speeches = audio.flatMap(({ muted, elements }) =>
    elements.filter(maySpeak).map(sound => ({ sound, isMuted: muted || isElementMuted(sound) })),
  );
  return (
    speeches.some(({ isMuted }) => isMuted) &&
    speeches.every(({ sound, isMuted }) => isMuted || !isUnder(sound, caption))
  );
}

export const isBeforeSpeech = (caption: TimelineElement) =>
  caption.type === 'text' && caption.isBeforeSpeech === true;

/**
 * Captions that were written before there was any speech are for their shots when each has one of its own. Otherwise all of them are a
 * text that is spoken by the first speech, and go with that. Asked only when that is laid: no later edit changes it for all of them.
 */
export function giveTextToSpeech(before: SceneTracks, tracks: SceneTracks): SceneTracks {
  if (hasSpeech(before) || !hasSpeech(tracks)) return tracks;
  const early = tracks.overlay.flatMap(({ elements }) => elements.filter(isBeforeSpeech));
  const shots = new Set(early.map(caption => findCarrier(tracks.main.elements, caption)));
  if (shots.size === early.length && !shots.has(undefined)) return tracks;
  const give = (element: TimelineElement) =>
    isBeforeSpeech(element) ? { ...element, isBeforeSpeech: false } : element;
  return mapTracks(tracks, track => mapTrackElements(track, give));
}

/**
 * By the ids of captions that were written by hand for a speech, that as it was before the edit. None for a talking film, nor for a
 * picture over a song. Only captions that the edit leaves `staying` are asked for: those that it moves itself go with that. One that was
 * written for its shot before there was any speech goes only with a speech of that alone, which may have to wait there, and not with
 * one that is dragged. `holds` are those of before the edit.
 */
export function findWrittenSpeeches(
  { before, after }: Record<'before' | 'after', SceneTracks>,
  isStaying: (element: TimelineElement) => boolean,
  speakers: () => readonly Speaker[],
  holds: ReadonlyMap<string, Hold | undefined>,
): Map<string, TimelineElement> {
  const captions = sortElements(
    after.overlay.flatMap(({ elements }) => elements.filter(isHandwrittenCaption)).filter(isStaying),
  );
  const soundsAfter = byId(after.audio.flatMap(({ elements }) => elements));
  const sounds = before.audio.flatMap(({ elements }) => elements.filter(({ id }) => soundsAfter.has(id)));
  const isSlower = sounds.some(sound => rateOf(soundsAfter.get(sound.id) ?? sound) < rateOf(sound));
  /** Those behind one that is played more slowly are only pushed, and wait. */
  const isDragged = ({ id, startTime }: TimelineElement) =>
    !isSlower && soundsAfter.get(id)?.startTime !== startTime;
  /** Over the shots where a speech waits, others may speak more clearly. */
  const isWaiting = (sound: TimelineElement) => Boolean(sound.hold?.late) && maySpeak(sound);
  const pictureOf = ({ id }: TimelineElement) => holds.get(id)?.take;
  const isOfPicture = (sound: TimelineElement, take: string | undefined) =>
    !isOverCuts(holds.get(sound.id)) && pictureOf(sound) === take;
  /** The take of the speech for which the caption before was written: that is also for this one. */
  let speaking: string | undefined;
  /** Whether a voice was laid for the picture of this take. The own sound of a film wasn't. */
  const isLaidFor = ({ clip, isFaint }: Speaker, take: string | undefined) =>
    clip.type === 'audio' &&
    isSpeech(clip) &&
    !isFaint &&
    isLongSpeech(clip) &&
    takeOf(clip) !== take &&
    isOfPicture(clip, take);
  /** A narration also speaks for pictures that have no speech of their own. A longer take for one of them only reaches over the others. */
  function isNarration(speech: TimelineElement): boolean {
    const hold = holds.get(speech.id);
    const takes = before.main.elements.filter(({ id }) => hold?.laid?.shots.includes(id)).map(takeOf);
    return takes.some(take => take !== hold?.take && !speakers().some(voice => isLaidFor(voice, take)));
  }
  /**
   * A voice that is meant to be heard under another one is made quieter for that. Two that are as loud are heard at once only since a longer
   * take was laid for the picture before: what is written over the next one is still said by that one's own. What is written under a
   * narration is said by that, whoever else speaks there.
   */
  function findSpeakerOf(caption: TimelineElement): Speaker | undefined {
    // A hand seldom ends one with its words, and begins it a little beside them.
    const beginning = {
      startTime: caption.startTime + caption.duration / 10,
      duration: caption.duration / 5,
    };
    const heard = listHeard(caption, speakers());
    const speaker = findSpeaker(heard, beginning, speaking);
    const reaching = speaker?.clip;
    if (reaching?.type !== 'audio' || isNarration(reaching)) return speaker;
    const own = heard.filter(
      voice =>
        isLaidFor(voice, pictureOf(caption)) && elementVolumeDb(voice.clip) >= elementVolumeDb(reaching),
    );
    return findSpeaker(own, beginning, speaking) ?? speaker;
  }
  return new Map(
    captions.flatMap(caption => {
      const waiting = caption.hold?.late && sounds.find(sound => isWaiting(sound) && isUnder(sound, caption));
      if (waiting) return [[caption.id, waiting] as const];
      const speaker = findSpeakerOf(caption);
      const isKnown = speaker && isVoice(speaker);
      const isForPicture = caption.type === 'text' && caption.isForPicture;
      const possible = isBeforeSpeech(caption)
        ? sounds.filter(sound => !isDragged(sound) && isOfPicture(sound, pictureOf(caption)))
        : sounds;
      // A speech may be muted while its pictures are put in order, or not be decoded yet.
      const speech = possible.find(sound =>
        isKnown
          ? sound.id === speaker.clip.id && !speaker.isFaint
          : !isForPicture && maySpeak(sound) && isUnder(sound, caption),
      );
      speaking = speech && takeOf(speech);
      return speech ? [[caption.id, speech] as const] : [];
    }),
  );
}

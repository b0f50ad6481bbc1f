import { isCaption, isFromFile, isSpokenCaption } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';
import { type Away, addAway, followLostWords } from './away';
import type { Edit } from './edit';
import { type FollowShot, followBlock, placeOnHeir, put } from './followShots';
import { isBeforeSpeech } from './handwritten';
import { groupTakes, isSamePlace, placeOf, type Takes, takeOf, timeOf, voicesOf, wordsOf } from './holds';
import { byId, startAt } from './mainTrack';
import { displace, sharePauses } from './overlaps';
import { speakersOnce } from './speakers';
import { findSpeechUnder, listOutdated } from './speeches';

/** Whether the words of which a caption was left are heard again: they were cut out and pasted, or drawn out. */
function hasWordsBack({ hold, ...caption }: TimelineElement, before: Takes, now: Takes): boolean {
  const words = wordsOf(hold);
  return (
    words !== undefined && !placeOf(caption, words, before) && placeOf(caption, words, now) !== undefined
  );
}

/** The captions go with their voices, once pictures and sounds are in their places. Answers also which are away now. */
export function settleCaptions(
  edit: Edit,
  followShot: FollowShot,
  settled: SceneTracks,
): { overlay: TimelineTrack[]; away: Away } {
  const { before, after, awayBefore, wasAway, holds, isMoved, mediaAssets } = edit;
  const speakersNow = speakersOnce({ tracks: settled, mediaAssets });
  /** The speech that is heard where a caption was, `besides` a take. */
  function findSpeech(caption: TimelineElement, besides?: string): TimelineElement | undefined {
    const speakers = speakersNow().filter(({ clip }) => takeOf(clip) !== besides);
    return findSpeechUnder(caption, speakers, mediaAssets);
  }
  const isLocked = (trackId: string) => after.overlay.some(({ id, locked }) => locked && id === trackId);
  const away = awayBefore.filter(({ track }) => isLocked(track.id));
  const texts = addAway(
    settled.overlay,
    awayBefore.filter(item => !away.includes(item)),
  );
  /** Captions whose speech was deleted, by their ids. */
  const left = new Set([...edit.holdsBefore].flatMap(([id, hold]) => (hold?.words ? id : [])));
  const isLeft = ({ id }: TimelineElement) => left.has(id);
  const loseWords = followLostWords(edit, { left, away }, followShot, findSpeech);

  const soundsAndShots = (tracks: SceneTracks) =>
    [...tracks.audio, tracks.main].flatMap(({ elements }) => elements);
  // A speech that comes with its shot may have to wait.
  const followAlong = followBlock(edit, soundsAndShots(after), soundsAndShots(settled));
  const voices = [groupTakes(voicesOf(before)), groupTakes(voicesOf(settled))] as const;

  function settleSpoken(caption: TimelineElement, track: TimelineTrack): readonly TimelineElement[] {
    const isAway = wasAway.has(caption);
    if (!isAway && isMoved(caption)) return [followAlong(caption)];
    const isSaid = hasWordsBack(caption, ...voices);
    const isStored = isAway || isSaid;
    if (isStored) left.delete(caption.id);
    // A file's caption that comes back with its picture stays with that.
    const onPicture = !isSaid && isFromFile(caption) && caption.hold;
    const stored = onPicture ? { ...onPicture, words: undefined } : wordsOf(caption.hold);
    const hold = isStored ? stored : edit.holdsBefore.get(caption.id);
    // Words go with their voice, whatever is linked.
    if (!hold?.take || !(edit.linkageEnabled || isAway || !hold.words)) return [caption];

    const [voicesBefore, voicesNow] = voices;
    const onHeir = placeOnHeir(caption, hold, edit.findCarriers(caption, hold, voicesBefore));
    if (onHeir) return put(edit, caption, onHeir);
    const place = placeOf(caption, hold, voicesNow);
    if (!place) return loseWords(caption, track, hold, voices);
    if (isSamePlace(place, placeOf(caption, hold, voicesBefore)))
      return put(edit, caption, { ...caption, hold });
    // A caption that the edit has cut doesn't get the length of all its words again.
    const isCut = !isAway && edit.elementsBefore.get(caption.id)?.duration !== caption.duration;
    const { duration } = isCut ? caption : place;
    return put(edit, caption, { ...place, duration, hold: { ...hold, shared: undefined } });
  }

  const soundsNow = byId(settled.audio.flatMap(({ elements }) => elements));
  /** A caption that was written by hand goes with its speech, and without one with its shot. */
  function settleHandwritten(caption: TimelineElement, track: TimelineTrack): readonly TimelineElement[] {
    const speech = edit.writtenFor.get(caption.id);
    if (speech) {
      const now = soundsNow.get(speech.id) ?? speech;
      // What is cut off its beginning moves none of its words.
      const by = Math.round(timeOf(now, speech.trimStart)) - speech.startTime;
      const hold = holds.get(caption.id);
      // It waits with its speech.
      if (hold) holds.set(caption.id, { ...hold, late: holds.get(speech.id)?.late });
      return [startAt(caption, Math.max(0, caption.startTime + by))];
    }
    if (isMoved(caption) && !wasAway.has(caption) && !isBeforeSpeech(caption)) return [followAlong(caption)];
    const found = followShot(caption);
    const hold = edit.holdOf(caption);
    return found.length > 0 || !hold ? found : loseWords(caption, track, hold, edit.takes);
  }

  /** Captions that have to make room for others are shortened, or away. */
  function makeRoom(captions: readonly TimelineElement[]) {
    const speechOf = ({ id }: TimelineElement) => wordsOf(holds.get(id))?.take;
    const outdated = listOutdated(captions.filter(isLeft), edit.packed.main.elements, speechOf, caption =>
      findSpeech(caption),
    );
    const current = captions.filter(caption => !outdated.has(caption));
    const shared = sharePauses(current, isLeft, holds, edit.elementsBefore);
    for (const caption of outdated) shared.set(caption, undefined);
    for (const [caption, room] of shared) {
      const hold = wordsOf(holds.get(caption.id));
      const isIt = ({ id }: TimelineElement) => id === caption.id;
      const track =
        after.overlay.find(({ elements }) => elements.some(isIt)) ??
        awayBefore.find(({ element }) => isIt(element))?.track;
      // The speech may only have been cut out, and be pasted next.
      if (track && !room) away.push({ element: { ...caption, hold }, track: { ...track, elements: [] } });
    }
    return shared;
  }

  const overlay = displace(
    texts,
    (element, track) => {
      if (!isCaption(element)) return [element];
      return isSpokenCaption(element) ? settleSpoken(element, track) : settleHandwritten(element, track);
    },
    makeRoom,
  );
  return { overlay, away };
}

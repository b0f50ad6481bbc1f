import { isFromFile, isSpokenCaption } from '../../model/captions';
import type { Hold, TimelineElement } from '../../model/elements';
import type { TimelineTrack } from '../../model/tracks';
import type { Edit } from './edit';
import type { FollowShot } from './followShots';
import { carrierOf, handOver, isUnder, type Takes, takeOf, withoutWait, wordsOf } from './holds';
import { startAt, startsOf } from './mainTrack';
import { isOverCuts } from './overCuts';
import { isSpeech } from './speakers';
import { leavesWords } from './speeches';

export type Away = NonNullable<TimelineTrack['away']>;

/** Captions that are away join their track again, or a new one like that, to see whether they have a place. */
export function addAway(tracks: readonly TimelineTrack[], away: Away): TimelineTrack[] {
  const lost = away.filter(({ track }) => tracks.every(({ id }) => id !== track.id));
  const made = new Map(lost.map(({ track }) => [track.id, track]));
  return [...made.values(), ...tracks].map(track => {
    const elements = away.flatMap(item => (item.track.id === track.id ? item.element : []));
    return elements.length > 0 ? { ...track, elements: [...track.elements, ...elements] } : track;
  });
}

/**
 * What becomes of captions whose words aren't heard any more. Those of a deleted speech stay written over their picture, and are noted
 * in `left`. The others are away.
 */
export function followLostWords(
  edit: Edit,
  { left, away }: { left: Set<string>; away: Away },
  followShot: FollowShot,
  findSpeech: (caption: TimelineElement, besides?: string) => TimelineElement | undefined,
) {
  const { before, packed, holdsBefore, shotTakes, linkageEnabled } = edit;
  const gapStarts = startsOf(edit.gaps);
  const latestAway = new Set(edit.awayBefore.flatMap(({ element, isLatest }) => (isLatest ? element : [])));

  /** Whether a speech is deleted piece by piece, and not only a sentence was cut out of it some time ago. */
  function goesInPieces(take: string): boolean {
    const gone = edit.awayBefore.filter(({ element }) => wordsOf(element.hold)?.take === take);
    const written = before.overlay.flatMap(({ elements }) =>
      elements.filter(caption => isSpokenCaption(caption) && holdsBefore.get(caption.id)?.take === take),
    );
    return gone.some(({ isLatest }) => isLatest) || gone.length > written.length;
  }

  /** Whether a sound under a caption isn't decoded yet, which may say it. */
  const mayBeSaid = (caption: TimelineElement) =>
    edit
      .speakersBefore()
      .some(({ clip, isDecoded }) => clip.type === 'audio' && !isDecoded && isUnder(clip, caption));

  /** The picture over which a caption stays, before the edit and now. */
  function findPicture(caption: TimelineElement, voice: TimelineElement) {
    // Of a speech over several pictures, each has its own words.
    const picture = isOverCuts(holdsBefore.get(voice.id))
      ? before.main.elements.find(clip => isUnder(clip, caption))
      : undefined;
    const [now] = picture ? packed.main.elements.filter(({ id }) => id === picture.id) : followShot(voice);
    return now && { was: picture ?? voice, now };
  }

  return (
    caption: TimelineElement,
    track: TimelineTrack,
    hold: Hold,
    [takesBefore, takes]: readonly [before: Takes, now: Takes],
  ): readonly TimelineElement[] => {
    const isAway = edit.wasAway.has(caption);
    const { shot, heir } = edit.findCarriers(caption, hold, takesBefore);
    const [piecesBefore = [], pieces = []] = [takesBefore, takes].map(all => all.get(hold.take));
    const isLatest = pieces.length < piecesBefore.length && (!isAway || latestAway.has(caption));
    // A file's caption goes when the only picture of its speech has gone, too, and comes back with either.
    const speech = !isAway && shot && isFromFile(caption) ? holdsBefore.get(shot.id) : undefined;
    const itsPicture = speech && !isOverCuts(speech) ? carrierOf(speech, edit.takes[0]) : undefined;
    if (itsPicture && !shotTakes.has(takeOf(itsPicture))) {
      const lost = handOver(withoutWait(caption, speech), itsPicture, itsPicture);
      const element = { ...lost, hold: lost.hold && { ...lost.hold, words: hold } };
      away.push({ element, track: { ...track, elements: [] }, isLatest });
      return [];
    }
    // Nobody can recognise a file's captions again: they are all back once the last piece of their speech is deleted.
    const voice = isAway && isLatest && isFromFile(caption) ? carrierOf(hold, takesBefore) : shot;
    if (voice?.type === 'audio') {
      // Who keeps the rest of a speech has cut a sentence out.
      const hasLeftWords =
        !takes.has(takeOf(voice)) &&
        (isFromFile(caption) || !goesInPieces(takeOf(voice))) &&
        leavesWords(holdsBefore.get(voice.id), shotTakes, before.main.gaps ?? []);
      // A file's captions may be written for the pictures. The rest of their own speech may have closed up under them.
      const isForPicture = isFromFile(caption) && (!isSpeech(voice) || findSpeech(caption, takeOf(voice)));
      const picture = hasLeftWords || isForPicture ? findPicture(caption, voice) : undefined;
      if (picture) {
        if (isSpeech(voice) && !isFromFile(caption)) left.add(caption.id);
        const by = linkageEnabled ? picture.now.startTime - picture.was.startTime : 0;
        return [startAt(caption, caption.startTime + by)];
      }
    }
    const by = heir || !shot ? 0 : (gapStarts.get(shot.id) ?? shot.startTime) - shot.startTime;
    // What was left of a deleted speech only comes back with that.
    const newHold = isAway ? caption.hold : wordsOf(hold);
    const gone = { ...caption, startTime: caption.startTime + by, hold: newHold };
    if (!isAway && shot?.type === 'image' && isSpokenCaption(caption) && mayBeSaid(caption)) return [gone];
    away.push({ element: gone, track: { ...track, elements: [] }, isLatest });
    return [];
  };
}

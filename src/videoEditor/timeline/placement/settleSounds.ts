import { elementEnd, type Hold, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import { listTracks, type TimelineTrack } from '../../model/tracks';
import type { Edit } from './edit';
import { followFittedShot, holdOnFittedShot } from './fittedShots';
import type { FollowShot } from './followShots';
import { carrierOf, findFirstUnder, holdOn, listRuns, SLIVER, shotsOf } from './holds';
import { startAt } from './mainTrack';
import { displace } from './overlaps';
import { followFilms } from './separatedSound';
import { takeTurns } from './turns';
import { holdOfPiece } from './wholeSounds';

/** The sounds go with the films out of which they were taken, or else with what they lie on, one speech after the other. */
export function settleSounds(
  edit: Edit,
  followShot: FollowShot,
  pictures: readonly TimelineTrack[],
): TimelineTrack[] {
  const { before, after, packed, linkageEnabled, wholes, holds } = edit;
  const isStaying = (sound: TimelineElement) => followShot(sound)[0]?.startTime === sound.startTime;
  const mostMoved = followFittedShot(edit, isStaying);
  const runs = listRuns(packed.main.elements);
  /** Once its shot is drawn out to its end, a sound doesn't reach beyond that any more, also when it gets a shorter one. */
  function withinShot(hold: Hold | undefined, sound: TimelineElement): Hold | undefined {
    const shot = hold?.tail && carrierOf(hold, edit.takes[1]);
    return shot && elementEnd(sound) < elementEnd(shot) + SLIVER ? { ...hold, tail: 0 } : hold;
  }
  /** Pieces that go as one while their shots are parted still remember these. */
  function holdApart(piece: TimelineElement, by: MediaTime): Hold | undefined {
    const apart = edit.apart.get(piece.id);
    const placed = apart && startAt(apart.own, apart.own.startTime + by);
    const run = placed && findFirstUnder(runs, placed);
    const hold = run && holdOn(placed, run);
    return hold && holdOfPiece({ ...hold, laid: apart?.laid }, piece, apart.own);
  }
  /** A sound that was cut goes as one. A piece that the edit itself moves goes alone. */
  function settleSound(sound: TimelineElement): readonly TimelineElement[] {
    const whole = wholes.get(sound.id);
    if (!whole || edit.isMoved(sound)) return followShot(sound);
    const [now = whole] = followShot(whole);
    const hold = withinShot(holds.get(whole.id), now);
    const most = mostMoved.get(whole.id);
    // One that stays behind another speech is at its place, and waits no more.
    const newHold = hold && most !== undefined ? { ...hold, late: 0 } : hold;
    const by = Math.min(now.startTime - whole.startTime, most ?? Infinity);
    // That of the whole is its first piece's, and was noted anew just now.
    for (const piece of [whole, sound])
      holds.set(piece.id, holdApart(piece, by) ?? holdOfPiece(newHold, piece, whole));
    return [startAt(sound, sound.startTime + by)];
  }
  if (!linkageEnabled) return displace(after.audio, settleSound);

  const followFilm = followFilms({
    before: listTracks(before),
    edited: listTracks(after),
    packed: [...pictures, packed.main],
  });
  const settled = displace(
    after.audio,
    sound => followFilm(sound) ?? settleSound(sound),
    sounds =>
      takeTurns(sounds, {
        before: edit.elementsBefore,
        edited: after.audio,
        holds,
        wholes,
        chapterSongs: edit.chapterSongs,
        firstSongs: edit.firstSongs,
        main: after.main.elements,
        shots: shotsOf(packed),
        gaps: edit.gaps,
        isBackground: edit.isMusic,
      }),
  );
  return holdOnFittedShot(edit, settled);
}

import { type AudioElement, elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import { mapTracks, type SceneTracks } from '../../model/tracks';
import type { Edit } from './edit';
import {
  endOf,
  groupTakes,
  isAt,
  lastMoment,
  listRuns,
  overlap,
  type Place,
  takeOf,
  voicesOf,
} from './holds';
import { byId } from './mainTrack';
import { fadesAt, levelOf, ofSameSong, type QuietPlace, recutSong } from './recutSong';
import { isVoice, type Speaker, speakersOnce } from './speakers';
import { CARELESSNESS, findsSongs } from './wholeSounds';

/** Nobody raises the music for less between two talks. */
const SHORTEST_RISE = CARELESSNESS / 2;
/** What is quiet for much longer than somebody talks is so for another reason. */
const LEAST_TALK = 1 / 3;

const sumOf = (times: readonly MediaTime[]) => times.reduce((sum, time) => sum + time, 0);
/** How long the ones are heard together with the others. */
const timeTogether = (some: readonly Place[], others: readonly Place[]) =>
  sumOf(some.flatMap(a => others.map(b => Math.max(0, overlap(a, b)))));

/**
 * By the ids of the pieces that are quiet for talks: one that is as loud as they would be without these. None where the music is as loud
 * under most talks: then it is quiet for another reason, such as an opening.
 */
function findLowered(music: readonly AudioElement[], talks: readonly Place[]): Map<string, AudioElement> {
  const isTalkedOver = (piece: AudioElement) => timeTogether([piece], talks) > piece.duration * LEAST_TALK;
  const alone = music.filter(piece => !isTalkedOver(piece));
  /** Of those before and behind it, the one that is as loud as most of the song. */
  function findLoud(piece: AudioElement): AudioElement | undefined {
    const others = ofSameSong(alone, piece);
    const timeAs = (one: AudioElement) =>
      sumOf(others.map(other => (levelOf(other) === levelOf(one) ? other.duration : 0)));
    const before = others.filter(({ startTime }) => startTime < piece.startTime);
    const beside = [...before.slice(-1), ...others.slice(before.length, before.length + 1)];
    return beside.sort((a, b) => timeAs(b) - timeAs(a))[0];
  }
  const lowered = new Map(
    music.filter(isTalkedOver).flatMap(piece => {
      const loud = findLoud(piece);
      return loud && levelOf(piece) < levelOf(loud) ? [[piece.id, loud]] : [];
    }),
  );
  const quiet = music.filter(({ id }) => lowered.has(id));
  return timeTogether(quiet, talks) * 2 > timeTogether(music, talks) ? lowered : new Map();
}

/** From when until when the music is quiet for a talk. In the pause between two talks, it is so for the first one. */
function findReach(
  talk: Place,
  talks: readonly Place[],
  quiet: readonly Place[],
  loud: readonly Place[],
): [from: MediaTime, to: MediaTime] {
  const [start, end] = [talk.startTime, elementEnd(talk)];
  let [from, to] = [start, end];
  for (const piece of quiet.toReversed())
    if (piece.startTime < from && from <= elementEnd(piece)) from = piece.startTime;
  for (const piece of quiet) if (piece.startTime <= to && to < elementEnd(piece)) to = elementEnd(piece);
  const isForLast = talks.some(last => last.startTime < start && from < elementEnd(last));
  const next = talks.find(({ startTime }) => startTime >= end);
  // A hand may have cut a little within the talk.
  const [loudAtStart, loudAtEnd] = [start, end - 1].map(time => loud.find(piece => isAt(piece, time)));
  return [
    loudAtStart ? elementEnd(loudAtStart) : isForLast ? start : from,
    loudAtEnd?.startTime ?? Math.min(to, next?.startTime ?? to),
  ];
}

/**
 * Where music was made quieter under talks, it is so under the same ones wherever an edit has taken them, also in the next song on its
 * track, and as loud as before elsewhere. The music itself stays.
 */
export function followTalks(
  { before, after, mediaAssets, wholes, isMusic }: Edit,
  settled: SceneTracks,
): SceneTracks {
  // A track may be muted only while the pictures are put in order.
  const audio = before.audio.map(track => ({ ...track, muted: false }));
  const listSpeakers = speakersOnce({ tracks: { ...before, audio }, mediaAssets });
  const voices = groupTakes(voicesOf(settled));
  /** Where a talk is heard now, in more than one place when something was put into it. */
  const listHeard = (talk: TimelineElement) =>
    listRuns(
      (voices.get(takeOf(talk)) ?? []).filter(
        voice => voice.trimStart < lastMoment(talk) && talk.trimStart < lastMoment(voice),
      ),
    );

  function listQuietPlaces(
    music: readonly AudioElement[],
    lowered: ReadonlyMap<string, AudioElement>,
    talks: readonly TimelineElement[],
  ): QuietPlace[] {
    const quiet = music.filter(({ id }) => lowered.has(id));
    const loud = music.filter(({ id }) => !lowered.has(id));
    // One beside the music may come over it.
    const quietTalks = talks.filter(talk => timeTogether([talk], loud) * 2 < talk.duration);
    const places = quietTalks.flatMap((talk): QuietPlace[] => {
      const [from, to] = findReach(talk, quietTalks, quiet, loud);
      const own = quiet.filter(piece => overlap(piece, talk) > 0);
      return listHeard(talk).map(({ startTime, duration }) => ({
        startTime: startTime + from - talk.startTime,
        duration: duration + to - from - talk.duration,
        as: own.length > 0 ? own : quiet,
        fades: [fadesAt(from, music), fadesAt(to, music)],
      }));
    });
    places.sort((a, b) => a.startTime - b.startTime);
    return places.map((place, at) => {
      const pause = (places[at + 1]?.startTime ?? Infinity) - elementEnd(place);
      return 0 < pause && pause < SHORTEST_RISE ? { ...place, duration: place.duration + pause } : place;
    });
  }

  const isSong = findsSongs(isMusic);
  const edited = byId(after.audio.flatMap(({ elements }) => elements));
  return mapTracks(settled, track => {
    const sounds = sortElements(before.audio.find(({ id }) => id === track.id)?.elements ?? []);
    const music = sounds.filter(isMusic).filter(sound => isSong(wholes.get(sound.id) ?? sound));
    const loudest = music.filter(piece =>
      ofSameSong(music, piece).every(other => levelOf(other) <= levelOf(piece)),
    );
    if (track.locked || loudest.length === music.length) return track;
    // What is heard faintly beside loud music is the background of a film.
    const isTalk = ({ clip, isFaint }: Speaker) =>
      !isMusic(clip) && (!isFaint || timeTogether([clip], loudest) * 2 < clip.duration);
    const speakers = listSpeakers().filter(speaker => isVoice(speaker) && isTalk(speaker));
    const talks = sortElements(speakers.map(({ clip }) => clip));
    const lowered = findLowered(music, talks);
    if (lowered.size === 0) return track;
    const places = listQuietPlaces(music, lowered, talks);
    // Where all talks have come behind the end of the song, that stays quiet until they are back, or it is drawn out to them.
    const musicEnd = endOf(track.elements);
    if (places.length > 0 && places.every(({ startTime }) => startTime >= musicEnd)) return track;
    // Volume that was drawn with keyframes stays, and so does what the edit itself has cut.
    const lengths = new Map(music.map(({ id, duration }) => [id, duration]));
    const isAsBefore = ({ id, animations }: TimelineElement) =>
      lengths.has(id) && lengths.get(id) === edited.get(id)?.duration && !animations;
    const elements = listRuns(track.elements).flatMap(({ clips }): readonly TimelineElement[] =>
      clips.every(isAsBefore) ? recutSong(clips.filter(isMusic), lowered, places) : clips,
    );
    const known = new Set(track.elements);
    return elements.every(element => known.has(element)) ? track : { ...track, elements };
  });
}

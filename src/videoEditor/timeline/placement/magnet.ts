import { isCaption } from '../../model/captions';
import { elementEnd, isCroppableElement, sortElements, type TimelineElement } from '../../model/elements';
import { type MediaTime, ZERO_TIME } from '../../model/time';
import {
  createTrack,
  listTracks,
  mapTrackElements,
  type SceneTracks,
  type TimelineTrack,
} from '../../model/tracks';
import { countStartedBy, type Interval, normalizeIntervals, subtractIntervals } from './intervals';
import { repackMainTrack } from './mainTrack';
import { spillOverlaps } from './overlaps';
import { followFilms } from './separatedSound';
import { SLIVER, type TracedPart, traceClips } from './stretches';
import { findVoices } from './voices';

const byId = ({ elements }: TimelineTrack) => new Map(elements.map(element => [element.id, element]));

function startsById(tracks: readonly TimelineTrack[]): Map<string, MediaTime> {
  return new Map(
    tracks.flatMap(track => track.elements.map(({ id, startTime }) => [id, startTime] as const)),
  );
}

/** The time that an edit put into the main track, or took out. A clip that only changed its place does neither. */
function changedMainTime(beforeMain: TimelineTrack, afterMain: TimelineTrack) {
  const inserted: Interval[] = [];
  const removed: Interval[] = [];
  const interval = (startTime: MediaTime, endTime: MediaTime) => ({ startTime, endTime });
  const unmatched = byId(beforeMain);
  for (const after of afterMain.elements) {
    const before = unmatched.get(after.id);
    unmatched.delete(after.id);
    if (!before) inserted.push(interval(after.startTime, elementEnd(after)));
    if (!before || before.duration === after.duration) continue;
    const [oldEnd, newEnd] = [elementEnd(before), elementEnd(after)];
    if (newEnd > oldEnd) inserted.push(interval(oldEnd, newEnd));
    if (newEnd < oldEnd) removed.push(interval(newEnd, oldEnd));
    const growth = after.duration - before.duration;
    const head = interval(before.startTime, before.startTime + Math.abs(growth));
    if (after.startTime < before.startTime && growth > 0) inserted.push(head);
    if (after.startTime > before.startTime && growth < 0) removed.push(head);
  }
  for (const gone of unmatched.values()) removed.push(interval(gone.startTime, elementEnd(gone)));
  const [added, taken] = [normalizeIntervals(inserted), normalizeIntervals(removed)];
  return { inserted: subtractIntervals(added, taken), removed: subtractIntervals(taken, added) };
}

/** For a time, the length of all the intervals that have started by then. */
function shiftAfterInsertedIntervals(intervals: readonly Interval[]): (time: MediaTime) => MediaTime {
  let sum = ZERO_TIME;
  const sums = intervals.map(({ startTime, endTime }) => {
    sum += endTime - startTime;
    return sum;
  });
  return time => sums[countStartedBy(intervals, time) - 1] ?? ZERO_TIME;
}

/** By main clip, the overlay elements that start within it. Captions follow their voice instead, if they have one. */
export function collectLinkedAttachments({
  tracks,
}: {
  tracks: SceneTracks;
}): Map<string, { elementId: string }[]> {
  const clips = sortElements(tracks.main.elements);
  const attachments = new Map(clips.map(clip => [clip.id, [] as { elementId: string }[]]));
  const voices = findVoices(tracks);
  for (const { id, startTime } of tracks.overlay.flatMap(track => track.elements)) {
    if (voices.has(id)) continue;
    const clip = clips[countStartedBy(clips, startTime) - 1];
    if (clip && startTime < elementEnd(clip)) attachments.get(clip.id)?.push({ elementId: id });
  }
  return attachments;
}

/** A trimmed clip is packed from where it stood: a left edge pulled past its neighbour's start must not swap the two. */
function packMain(beforeMain: TimelineTrack, afterMain: TimelineTrack): TimelineTrack {
  const clipsBefore = byId(beforeMain);
  const main = mapTrackElements({
    track: afterMain,
    update: clip => {
      const before = clipsBefore.get(clip.id) ?? clip;
      const isTrimmedAtHead = before.duration !== clip.duration && before.startTime !== clip.startTime;
      return isTrimmedAtHead ? { ...clip, startTime: before.startTime } : clip;
    },
  });
  return repackMainTrack({ main, beforeStartById: startsById([beforeMain]) });
}

/** Changes the elements of unlocked tracks. Those that come to collide get a track farther from the main one. */
export function displace(
  tracks: TimelineTrack[],
  change: (element: TimelineElement, track: TimelineTrack) => readonly TimelineElement[],
): TimelineTrack[] {
  const result = tracks.flatMap(track => {
    if (track.locked) return track;
    const displaced = new Set<string>();
    const elements = track.elements.flatMap(element => {
      const changed = change(element, track);
      for (const piece of changed) if (piece !== element) displaced.add(piece.id);
      return changed;
    });
    if (displaced.size === 0 && elements.length === track.elements.length) return track;
    const separated = spillOverlaps({
      track: { ...track, elements },
      isDisplaced: ({ id }) => displaced.has(id),
    });
    return track.type === 'audio' ? separated : separated.toReversed();
  });
  return result.every((track, index) => track === tracks[index]) ? tracks : result;
}

const elementsOf = (tracks: readonly TimelineTrack[]) => tracks.flatMap(track => track.elements);

/** What has become of the main track's clips. One that was moved to another track is still there. */
function traceMainClips(before: SceneTracks, after: Pick<SceneTracks, 'main' | 'overlay'>) {
  const picturesOf = ({ main, overlay }: typeof after) =>
    elementsOf([main, ...overlay]).filter(isCroppableElement);
  const trace = traceClips(picturesOf(before), picturesOf(after));
  return (span: Interval) => trace(span).filter(({ clip }) => before.main.elements.includes(clip));
}

const shifted = (element: TimelineElement, by: MediaTime) =>
  by === 0 ? element : { ...element, startTime: element.startTime + by };

/** How far the sounds of a track move up after main time was taken out: as far as the insertion of that time had pushed them. */
function closeUp(sounds: readonly TimelineElement[], removed: readonly Interval[]) {
  const hasRoom = ({ startTime, endTime }: Interval) => {
    const [earlier, later] = [
      sounds.filter(sound => sound.startTime < endTime),
      sounds.filter(sound => sound.startTime >= endTime),
    ];
    const room = Math.min(...later.map(sound => sound.startTime)) - Math.max(0, ...earlier.map(elementEnd));
    return room >= endTime - startTime;
  };
  const taken = removed.filter(hasRoom);
  return (time: MediaTime) =>
    taken.reduce((sum, { startTime, endTime }) => sum + (endTime <= time ? endTime - startTime : 0), 0);
}

/** A caption keeps the words' time. It loses what was cut out under it, and goes when nothing is left. */
function followSpeech(caption: TimelineElement, parts: readonly TracedPart[]): readonly TimelineElement[] {
  const end = elementEnd(caption);
  const kept = parts.flatMap(part => part.kept);
  const [first] = kept;
  if (!first) return [];
  const spoken = kept.reduce((sum, part) => sum + (part.endTime - part.startTime) * part.factor, 0);
  const covered = parts.reduce(
    (sum, { clip }) => sum + Math.min(end, elementEnd(clip)) - Math.max(caption.startTime, clip.startTime),
    0,
  );
  // Rounded down, so that captions that touch never come to overlap.
  const duration = Math.floor(caption.duration + spoken - covered + 1e-6);
  if (duration < Math.min(caption.duration, SLIVER)) return [];
  const isSame = first.newStart === caption.startTime && duration === caption.duration;
  return [isSame ? caption : { ...caption, startTime: first.newStart, duration }];
}

/** Captions whose words were heard in an earlier state of the cut, at the places that the words have now. */
export function followEdits({
  captions,
  heardIn,
  tracks,
}: {
  captions: TimelineElement[];
  heardIn: SceneTracks;
  tracks: SceneTracks;
}): TimelineElement[] {
  if (heardIn === tracks) return captions;
  const speaking = { ...createTrack({ id: '', type: 'text' }), elements: captions };
  const voices = findVoices({ ...heardIn, overlay: [speaking] });
  const traceMain = traceMainClips(heardIn, tracks);
  const traceSounds = traceClips(elementsOf(heardIn.audio), elementsOf(tracks.audio));
  return captions.flatMap(caption => {
    const span = { startTime: caption.startTime, endTime: elementEnd(caption) };
    const voice = voices.get(caption.id);
    const parts = voice ? traceSounds(span).filter(({ clip }) => clip === voice) : traceMain(span);
    return parts.length > 0 ? followSpeech(caption, parts) : caption;
  });
}

/** After an edit, sound that was separated from its film goes on playing in step with it. */
export function followSeparatedSound({
  beforeTracks,
  afterTracks,
}: {
  beforeTracks: SceneTracks;
  afterTracks: SceneTracks;
}): SceneTracks {
  const after = listTracks({ tracks: afterTracks });
  const follow = followFilms({ before: listTracks({ tracks: beforeTracks }), edited: after, packed: after });
  const audio = displace(afterTracks.audio, sound => follow(sound) ?? [sound]);
  return audio === afterTracks.audio ? afterTracks : { ...afterTracks, audio };
}

/**
 * After an edit: packs the main track, moves the other tracks' content on by the time that was inserted before it, and
 * lets what is linked to a clip follow its film. Answers `afterTracks` itself when nothing moves.
 */
export function normalizeMainTrackMagnet({
  beforeTracks,
  afterTracks,
  options: { linkageEnabled },
}: {
  beforeTracks: SceneTracks;
  afterTracks: SceneTracks;
  options: { linkageEnabled: boolean };
}): SceneTracks {
  // A locked one may have gaps from a time without the magnet. They close once it is unlocked.
  const main = afterTracks.main.locked ? afterTracks.main : packMain(beforeTracks.main, afterTracks.main);
  if (afterTracks.main.locked || (main === beforeTracks.main && main === afterTracks.main))
    return linkageEnabled ? followSeparatedSound({ beforeTracks, afterTracks }) : afterTracks;

  const before = listTracks({ tracks: beforeTracks });
  const beforeStartById = startsById(before);
  const { inserted, removed } = changedMainTime(beforeTracks.main, afterTracks.main);
  const shiftAt = shiftAfterInsertedIntervals(inserted);

  /** An element that the edit itself has moved or made has left its clip. */
  const hasStayed = ({ id, startTime }: TimelineElement) => beforeStartById.get(id) === startTime;
  const push = (element: TimelineElement) => [
    shifted(element, shiftAt(beforeStartById.get(element.id) ?? -1)),
  ];

  const traceMain = traceMainClips(beforeTracks, { main, overlay: afterTracks.overlay });
  const [clips, packedClips] = [byId(beforeTracks.main), byId(main)];
  const clipIdOf = new Map<string, string>();
  if (linkageEnabled)
    for (const [clipId, linked] of collectLinkedAttachments({ tracks: beforeTracks }))
      for (const { elementId } of linked) clipIdOf.set(elementId, clipId);

  function followClip(element: TimelineElement): readonly TimelineElement[] {
    const clipId = hasStayed(element) ? clipIdOf.get(element.id) : undefined;
    if (clipId === undefined) return push(element);
    const { startTime } = element;
    if (isCaption(element))
      return followSpeech(element, traceMain({ startTime, endTime: elementEnd(element) }));
    const [kept] = traceMain({ startTime, endTime: startTime + 1 }).flatMap(part => part.kept);
    if (kept) return [shifted(element, kept.newStart - startTime)];
    const [was, is] = [clips.get(clipId), packedClips.get(clipId)];
    return was && is ? [shifted(element, is.startTime - was.startTime)] : push(element);
  }

  const isText = ({ type }: TimelineTrack) => type === 'text';
  const pictures = displace(afterTracks.overlay, (element, track) =>
    isText(track) ? [element] : followClip(element),
  );

  const follow = linkageEnabled
    ? followFilms({ before, edited: listTracks({ tracks: afterTracks }), packed: [...pictures, main] })
    : () => undefined;
  const closeUps = new Map(
    afterTracks.audio.map(track => {
      const loose = track.elements.filter(sound => hasStayed(sound) && !follow(sound));
      return [track, closeUp(loose, linkageEnabled ? removed : [])];
    }),
  );
  const audio = displace(afterTracks.audio, (sound, track) => {
    const closed = hasStayed(sound) ? closeUps.get(track)?.(sound.startTime) : undefined;
    return follow(sound) ?? push(closed ? shifted(sound, -closed) : sound);
  });

  const voices = findVoices(beforeTracks);
  const traceSounds = traceClips(elementsOf(beforeTracks.audio), elementsOf(audio));
  const overlay = displace(pictures, (element, track) => {
    if (!isText(track)) return [element];
    const voice = hasStayed(element) ? voices.get(element.id) : undefined;
    if (!voice) return followClip(element);
    const spoken = traceSounds({ startTime: element.startTime, endTime: elementEnd(element) });
    return followSpeech(
      element,
      spoken.filter(({ clip }) => clip === voice),
    );
  });

  const isSame = overlay === afterTracks.overlay && main === afterTracks.main && audio === afterTracks.audio;
  return isSame ? afterTracks : { overlay, main, audio };
}

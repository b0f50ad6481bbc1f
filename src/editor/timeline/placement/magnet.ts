import { elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import { type MediaTime, ZERO_TIME } from '../../model/time';
import { listTracks, mapTrackElements, type SceneTracks, type TimelineTrack } from '../../model/tracks';
import { countStartedBy, type Interval, normalizeIntervals, subtractIntervals } from './intervals';
import { repackMainTrack } from './mainTrack';
import { spillOverlaps } from './overlaps';
import { findVoices } from './voices';

const byId = ({ elements }: TimelineTrack) => new Map(elements.map(element => [element.id, element]));

function startsById(tracks: readonly TimelineTrack[]): Map<string, MediaTime> {
  return new Map(
    tracks.flatMap(track => track.elements.map(({ id, startTime }) => [id, startTime] as const)),
  );
}

/** The time that an edit put into the main track. A clip that only changed its place puts in none. */
function insertedMainTime(beforeMain: TimelineTrack, afterMain: TimelineTrack): Interval[] {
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
  return subtractIntervals(normalizeIntervals(inserted), normalizeIntervals(removed));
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

/** For each linked element, how far its main clip has moved. */
function linkedDeltas(beforeTracks: SceneTracks, packedMain: TimelineTrack): Map<string, MediaTime> {
  const attachments = collectLinkedAttachments({ tracks: beforeTracks });
  const packed = byId(packedMain);
  const deltas = new Map<string, MediaTime>();
  for (const before of beforeTracks.main.elements) {
    const after = packed.get(before.id);
    if (!after) continue;
    for (const { elementId } of attachments.get(before.id) ?? [])
      deltas.set(elementId, after.startTime - before.startTime);
  }
  return deltas;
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

/** Gives the elements of unlocked tracks new starts. Those that collide get a track farther from the main one. */
function displace(
  tracks: TimelineTrack[],
  startOf: (element: TimelineElement) => MediaTime,
): TimelineTrack[] {
  const result = tracks.flatMap(track => {
    if (track.locked) return track;
    const displaced = new Set<string>();
    const moved = mapTrackElements({
      track,
      update: element => {
        const startTime = startOf(element);
        if (startTime === element.startTime) return element;
        displaced.add(element.id);
        return { ...element, startTime };
      },
    });
    if (moved === track) return track;
    const separated = spillOverlaps({ track: moved, isDisplaced: ({ id }) => displaced.has(id) });
    return track.type === 'audio' ? separated : separated.toReversed();
  });
  return result.every((track, index) => track === tracks[index]) ? tracks : result;
}

/**
 * After an edit: packs the main track, moves the other tracks' content on by the time that was inserted before it,
 * and lets linked overlay elements follow their clip. Answers `afterTracks` itself when nothing moves.
 */
export function normalizeMainTrackMagnet({
  beforeTracks,
  afterTracks,
  options,
}: {
  beforeTracks: SceneTracks;
  afterTracks: SceneTracks;
  options: { linkageEnabled: boolean };
}): SceneTracks {
  // It may have gaps from a time without the magnet. They close once it is unlocked.
  if (afterTracks.main.locked) return afterTracks;
  const main = packMain(beforeTracks.main, afterTracks.main);
  if (main === beforeTracks.main && main === afterTracks.main) return afterTracks;

  const beforeStartById = startsById(listTracks({ tracks: beforeTracks }));
  const shiftAt = shiftAfterInsertedIntervals(insertedMainTime(beforeTracks.main, afterTracks.main));
  const voices = findVoices(beforeTracks);
  const deltas = options.linkageEnabled ? linkedDeltas(beforeTracks, main) : undefined;

  function startOf({ id, startTime }: TimelineElement): MediaTime {
    const beforeStart = beforeStartById.get(id);
    if (beforeStart === undefined) return startTime;
    const voice = beforeStart === startTime ? voices.get(id) : undefined;
    if (voice) return startTime + (voice.isFixed ? ZERO_TIME : shiftAt(voice.startTime));
    // An element that the edit itself moved has left its clip.
    const delta = beforeStart === startTime ? deltas?.get(id) : undefined;
    return startTime + (delta ?? shiftAt(beforeStart));
  }

  const overlay = displace(afterTracks.overlay, startOf);
  const audio = displace(afterTracks.audio, startOf);
  const isSame = overlay === afterTracks.overlay && main === afterTracks.main && audio === afterTracks.audio;
  return isSame ? afterTracks : { overlay, main, audio };
}

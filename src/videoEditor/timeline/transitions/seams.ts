import {
  elementEnd,
  type ImageElement,
  sortElements,
  type TimelineElement,
  type VideoElement,
} from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { TimelineTrack, TrackTransition } from '../../model/tracks';

/** How far from the playhead a seam is still found. */
export const SEAM_SEARCH_TOLERANCE: MediaTime = TICKS_PER_SECOND;
export const SEAM_HIT_RADIUS_PX = 12;
export const SEAM_INDICATOR_SIZE_PX = 24;

export interface SeamRef {
  leftElementId: string;
  rightElementId: string;
}

/** Where one element ends and the next one starts. */
export interface TrackSeam extends SeamRef {
  seamTime: MediaTime;
}

export interface TransitionPair {
  left: VideoElement | ImageElement;
  right: VideoElement | ImageElement;
}

type Neighbours = Record<'left' | 'right', Pick<TimelineElement, 'startTime' | 'duration'>>;

export function isAdjacentPair({ left, right }: Neighbours): boolean {
  return elementEnd(left) === right.startTime;
}

export function shorterNeighbourDuration({ left, right }: Neighbours): MediaTime {
  return Math.min(left.duration, right.duration);
}

// Element lists are never changed in place, and whoever draws a track asks for the pair of each of its transitions.
const picturesByList = new WeakMap<TimelineElement[], Map<string, VideoElement | ImageElement>>();

function picturesById({ elements }: TimelineTrack) {
  const pictures =
    picturesByList.get(elements) ??
    new Map(
      elements
        .filter(element => element.type === 'video' || element.type === 'image')
        .map(element => [element.id, element]),
    );
  picturesByList.set(elements, pictures);
  return pictures;
}

/** Null unless both are videos or images of this track that touch. */
export function getTransitionPair({
  track,
  transition,
}: {
  track: TimelineTrack;
  transition: SeamRef;
}): TransitionPair | null {
  const pictures = picturesById(track);
  const left = pictures.get(transition.leftElementId);
  const right = pictures.get(transition.rightElementId);
  return left && right && isAdjacentPair({ left, right }) ? { left, right } : null;
}

export function transitionSeamKey({ leftElementId, rightElementId }: SeamRef): string {
  return `${leftElementId}->${rightElementId}`;
}

export function listSeams({ track }: { track: TimelineTrack }): TrackSeam[] {
  return sortElements(track.elements).flatMap((right, index, sorted) => {
    const left = sorted[index - 1];
    return left && isAdjacentPair({ left, right })
      ? [{ leftElementId: left.id, rightElementId: right.id, seamTime: right.startTime }]
      : [];
  });
}

/** The nearest seam; of two that are equally near, the earlier. */
export function findSeamNearTime({
  track,
  time,
  tolerance,
}: {
  track: TimelineTrack;
  time: MediaTime;
  tolerance: MediaTime;
}): TrackSeam | null {
  const distance = (seam: TrackSeam) => Math.abs(seam.seamTime - time);
  let nearest: TrackSeam | null = null;
  for (const seam of listSeams({ track })) {
    if (distance(seam) <= tolerance && (!nearest || distance(seam) < distance(nearest))) nearest = seam;
  }
  return nearest;
}

export function findTransitionOnSeam({
  track,
  leftElementId,
  rightElementId,
}: SeamRef & { track: TimelineTrack }): TrackTransition | null {
  return (
    track.transitions?.find(
      transition =>
        transition.leftElementId === leftElementId && transition.rightElementId === rightElementId,
    ) ?? null
  );
}

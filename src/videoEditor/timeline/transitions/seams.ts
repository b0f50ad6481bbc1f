import { oncePer } from '@/common/oncePer';
import {
  type CroppableElement,
  elementEnd,
  isCroppableElement,
  sortElements,
  type TimelineElement,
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
  left: CroppableElement;
  right: CroppableElement;
}

type Neighbours = Record<'left' | 'right', Pick<TimelineElement, 'startTime' | 'duration'>>;

export function isAdjacentPair({ left, right }: Neighbours): boolean {
  return elementEnd(left) === right.startTime;
}

export function shorterNeighbourDuration({ left, right }: Neighbours): MediaTime {
  return Math.min(left.duration, right.duration);
}

/** Whoever draws a track asks for the pair of each of its transitions. */
const picturesById = oncePer(
  (elements: TimelineElement[]) =>
    new Map(elements.filter(isCroppableElement).map(element => [element.id, element])),
);

/** Null unless both are videos or images of this track that touch. */
export function getTransitionPair({
  track,
  transition,
}: {
  track: TimelineTrack;
  transition: SeamRef;
}): TransitionPair | null {
  const pictures = picturesById(track.elements);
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
  const [nearest] = listSeams({ track }).sort((a, b) => distance(a) - distance(b));
  return nearest && distance(nearest) <= tolerance ? nearest : null;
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

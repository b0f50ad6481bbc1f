/*
 * Gathers the times a drag can snap to and finds the one closest to a moving edge. Each source
 * yields its own list of points, `collectSnapPoints` merges and sorts them, and `snapEdges` then
 * runs `findNearestSnap` for each edge at its shifted time. The search looks only at the two
 * neighbours of the target, so a list that is not sorted by time would give wrong results.
 */
import { listKeyframesWithin } from '../../animation/readKeyframes';
import { elementEnd } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import { listElements, type SceneTracks } from '../../model/tracks';
import { countLeading } from '../placement/intervals';
import { pixelsToTime } from './scale';

const SNAP_REACH_PX = 8;

export interface SnapPoint {
  time: MediaTime;
  type: 'element-start' | 'element-end' | 'keyframe' | 'playhead' | 'bookmark';
  elementId?: string;
  /** Marks the seam of the main track to which the magnet pulls. */
  seam?: boolean;
}

export interface SnapResult {
  snappedTime: MediaTime;
  snapPoint: SnapPoint | null;
  snapDistance: number;
}

interface TrackSource {
  tracks: SceneTracks;
  excludeElementIds?: ReadonlySet<string>;
}

/**
 * Leaves out the elements named in `excludeElementIds`. Without that set the test is never false,
 * and all elements stay.
 */
const otherElements = ({ tracks, excludeElementIds }: TrackSource) =>
  listElements(tracks).filter(({ elementId }) => !excludeElementIds?.has(elementId));

export function elementEdgeSnapPoints(source: TrackSource): SnapPoint[] {
  return otherElements(source).flatMap(({ element, elementId }): SnapPoint[] => [
    { time: element.startTime, type: 'element-start', elementId },
    { time: elementEnd(element), type: 'element-end', elementId },
  ]);
}

/** The keyframes that lie within their elements. */
export function additionalTrackSnapPoints(source: TrackSource): SnapPoint[] {
  // Keyframe times count from the start of their element: one at 2 s in an element that starts at
  // 5 s becomes a point at 7 s.
  return otherElements(source).flatMap(({ element, elementId }) =>
    listKeyframesWithin(element).map(
      ({ time }): SnapPoint => ({ time: element.startTime + time, type: 'keyframe', elementId }),
    ),
  );
}

export function playheadSnapPoint({ playheadTime }: { playheadTime: MediaTime }): SnapPoint[] {
  return [{ time: playheadTime, type: 'playhead' }];
}

export function bookmarkSnapPoints({
  bookmarks,
  excludeBookmarkTime,
}: {
  bookmarks: readonly { time: MediaTime }[];
  excludeBookmarkTime?: MediaTime;
}): SnapPoint[] {
  // Bookmarks have no id here, so the excluded one is found by its time, and others at exactly
  // that time go with it.
  return bookmarks
    .filter(({ time }) => time !== excludeBookmarkTime)
    .map(({ time }) => ({ time, type: 'bookmark' }));
}

export const seamSnapPoint = (time: MediaTime): SnapPoint => ({ time, type: 'element-start', seam: true });

/** The snap points in the order of time, as `findNearestSnap` needs them. A gesture collects them once. */
export function collectSnapPoints({ sources }: { sources: readonly (() => SnapPoint[])[] }): SnapPoint[] {
  return sources.flatMap(source => source()).sort((a, b) => a.time - b.time);
}

/**
 * The reach is fixed on screen and so shrinks in time as the zoom grows: 8 px are 0.16 s at zoom 1
 * and 0.04 s at zoom 4.
 */
export function snapDistanceForZoom({ zoomLevel }: { zoomLevel: number }): MediaTime {
  return pixelsToTime(SNAP_REACH_PX, zoomLevel);
}

interface SnapSearch {
  snapPoints: readonly SnapPoint[];
  maxSnapDistance: MediaTime;
}

export function findNearestSnap({
  targetTime,
  snapPoints,
  maxSnapDistance,
}: SnapSearch & { targetTime: MediaTime }): SnapResult {
  // The index of the first point at or after the target. With points at 100 and 200 and a target
  // of 102 it is 1, so both are compared. At either end of the list one neighbour is undefined and
  // is skipped.
  const next = countLeading(snapPoints, ({ time }) => time < targetTime);
  let best: SnapResult = { snappedTime: targetTime, snapPoint: null, snapDistance: Infinity };
  for (const snapPoint of [snapPoints[next - 1], snapPoints[next]]) {
    if (!snapPoint) continue;
    const snapDistance = Math.abs(snapPoint.time - targetTime);
    // The reach itself still counts, and on a tie the earlier point wins, since a later one must
    // be strictly nearer.
    if (snapDistance <= maxSnapDistance && snapDistance < best.snapDistance)
      best = { snappedTime: snapPoint.time, snapPoint, snapDistance };
  }
  return best;
}

/** Snaps edges that move together by `delta`: the one nearest to a point decides, the first of equally near ones. */
export function snapEdges({
  edges,
  delta,
  ...search
}: SnapSearch & { edges: readonly MediaTime[]; delta: MediaTime }) {
  let best = { delta, snapPoint: null as SnapPoint | null, snapDistance: Infinity };
  for (const edge of edges) {
    const { snappedTime, snapPoint, snapDistance } = findNearestSnap({ ...search, targetTime: edge + delta });
    // The whole group moves by the corrected delta. With edges at 97 and 199, a delta of 0 and
    // points at 100 and 200, the second edge is only 1 away, so the delta becomes 1 and the first
    // edge lands on 98. If no edge snaps, the given delta comes back unchanged.
    if (snapDistance < best.snapDistance) best = { delta: snappedTime - edge, snapPoint, snapDistance };
  }
  return best;
}

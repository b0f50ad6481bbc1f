import { type MediaTime, ZERO_TIME } from '../../../model/time';
import type { SceneTracks, TimelineTrack } from '../../../model/tracks';
import type { Pointer } from '../../view/followPointer';
import { rowAtY } from '../../view/rows';
import { createSnapper } from '../../view/snapper';
import {
  additionalTrackSnapPoints,
  collectSnapPoints,
  elementEdgeSnapPoints,
  playheadSnapPoint,
  type SnapPoint,
} from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';

/**
 * Snaps the delta by which these edges of these clips move to the start, the other clips and the playhead; given a track,
 * to its clips alone.
 */
export function createEdgeSnapper(
  view: TimelineView,
  { edges, ...source }: { tracks: SceneTracks; excludeElementIds?: ReadonlySet<string>; edges: MediaTime[] },
) {
  const snapPoints = collectSnapPoints({
    sources: [
      () => [{ time: ZERO_TIME, type: 'element-start' }],
      () => playheadSnapPoint({ playheadTime: view.editor.playback.getCurrentTime() }),
      () => elementEdgeSnapPoints(source),
      () => additionalTrackSnapPoints(source),
    ],
  });
  return (delta: MediaTime, pointer: Pointer, track?: TimelineTrack) => {
    const isOnTrack = ({ type, elementId }: SnapPoint) =>
      type !== 'keyframe' && track?.elements.some(({ id }) => id === elementId);
    const targets = { edges, snapPoints: track ? snapPoints.filter(isOnTrack) : snapPoints };
    return createSnapper(view, targets)(delta, pointer);
  };
}

/**
 * Plans a drop at the nearest edge of all. Where that leaves no room on the track under the pointer, as a few pixels inside
 * of the clip before, the clips of that track count alone.
 */
export function planBesideClips<Plan>(
  view: TimelineView,
  pointer: Pointer,
  planAt: (track?: TimelineTrack) => Plan,
  hasRoom: (plan: Plan) => boolean,
): Plan {
  const nearest = planAt();
  const hit = rowAtY(view.state.rows, view.contentPoint(pointer).y);
  if (!hit || hasRoom(nearest)) return nearest;
  const beside = planAt(hit.row.track);
  return hasRoom(beside) ? beside : nearest;
}

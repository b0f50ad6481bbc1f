import { useTimelineSettingsStore } from '../../../core/stores/timelineSettingsStore';
import type { MediaTime } from '../../../model/time';
import type { SceneTracks } from '../../../model/tracks';
import type { Pointer } from '../../view/followPointer';
import {
  additionalTrackSnapPoints,
  collectSnapPoints,
  elementEdgeSnapPoints,
  playheadSnapPoint,
  snapDistanceForZoom,
  snapEdges,
} from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';

/** Snaps the delta by which these edges of these clips move to the other clips and the playhead. */
export function createEdgeSnapper(
  view: TimelineView,
  { edges, ...source }: { tracks: SceneTracks; excludeElementIds: ReadonlySet<string>; edges: MediaTime[] },
) {
  const snapPoints = collectSnapPoints({
    sources: [
      () => playheadSnapPoint({ playheadTime: view.editor.playback.getCurrentTime() }),
      () => elementEdgeSnapPoints(source),
      () => additionalTrackSnapPoints(source),
    ],
  });
  return (delta: MediaTime, { shiftKey }: Pointer) =>
    shiftKey || !useTimelineSettingsStore.getState().snappingEnabled
      ? { delta, snapPoint: null }
      : snapEdges({ edges, delta, snapPoints, maxSnapDistance: snapDistanceForZoom(view.state) });
}

import { type MediaTime, ZERO_TIME } from '../../../model/time';
import type { SceneTracks } from '../../../model/tracks';
import { createSnapper } from '../../view/snapper';
import {
  additionalTrackSnapPoints,
  collectSnapPoints,
  elementEdgeSnapPoints,
  playheadSnapPoint,
} from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';

/** Snaps the delta by which these edges of these clips move to the start, the other clips and the playhead. */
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
  return createSnapper(view, { edges, snapPoints });
}

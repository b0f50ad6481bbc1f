import { useTimelineSettingsStore } from '../../core/stores/timelineSettingsStore';
import type { MediaTime } from '../../model/time';
import type { Pointer } from './followPointer';
import { type SnapPoint, snapDistanceForZoom, snapEdges } from './snapping';
import type { TimelineView } from './TimelineView';

/** Whether a drag snaps: as the toolbar's switch says, unless Shift is held. */
const wantsSnapping = ({ shiftKey }: Pointer): boolean =>
  !shiftKey && useTimelineSettingsStore.getState().snappingEnabled;

/** For one drag: snaps the delta by which these edges move. */
export function createSnapper(view: TimelineView, targets: { edges: MediaTime[]; snapPoints: SnapPoint[] }) {
  return (delta: MediaTime, pointer: Pointer) =>
    wantsSnapping(pointer)
      ? snapEdges({ ...targets, delta, maxSnapDistance: snapDistanceForZoom(view.state) })
      : { delta, snapPoint: null };
}

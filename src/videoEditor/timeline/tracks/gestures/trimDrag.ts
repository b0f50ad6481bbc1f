import type { MouseEvent } from 'react';
import { useTimelineSettingsStore } from '../../../core/stores/timelineSettingsStore';
import { type ElementRef, elementEnd } from '../../../model/elements';
import { frameDuration } from '../../../model/frames';
import { followPointer, hasTravelled } from '../../view/followPointer';
import type { TimelineView } from '../../view/TimelineView';
import { selectByClick } from './elementDrag';
import { clearGestureState, useGestureState } from './gestureState';
import { createEdgeSnapper } from './snapTargets';
import { collectTrimMembers, computeTrimResult, type TrimSide } from './trim';

/** An edge is often trimmed to what lies near the border of the view, and that mustn't run away meanwhile. */
const EDGE_ZONE_PX = 24;

/** A press on a trim handle. The edge is previewed while it moves, and its release is one step of the history. */
export function pressTrimHandle(
  view: TimelineView,
  event: MouseEvent,
  ref: ElementRef,
  side: TrimSide,
): void {
  if (event.button !== 0) return;
  event.stopPropagation();
  const { timeline, selection } = view.editor;
  const tracks = timeline.getTracks();
  if (!tracks) return;
  const members = collectTrimMembers({
    tracks,
    elements: view.state.selectedIds.has(ref.elementId) ? [ref, ...selection.getSelectedElements()] : [ref],
    mainTrackMagnet: useTimelineSettingsStore.getState().mainTrackMagnetEnabled,
  });
  if (members.length === 0) return;
  const trimmedIds = new Set(members.map(({ elementId }) => elementId));
  const snap = createEdgeSnapper(view, {
    tracks,
    excludeElementIds: trimmedIds,
    edges: members.map(({ element }) => (side === 'left' ? element.startTime : elementEnd(element))),
  });
  const pressTime = view.timeFromRulerX(event.clientX);
  let result: ReturnType<typeof computeTrimResult> | undefined;
  timeline.discardPreview();

  followPointer({
    view,
    press: event,
    autoScroll: true,
    edgeZone: EDGE_ZONE_PX,
    cursor: 'ew-resize',
    onMove(pointer) {
      const { delta, snapPoint } = snap(view.timeFromRulerX(pointer.clientX) - pressTime, pointer);
      result = computeTrimResult({ members, side, deltaTime: delta, fps: view.fps });
      const hasReachedIt = Math.abs(result.deltaTime - delta) < frameDuration(view.fps);
      view.showSnapPoint(hasReachedIt ? snapPoint : null);
      useGestureState.setState({ trimmedIds });
      timeline.previewElements({
        updates: result.updates.map(({ patch, ...ref }) => ({
          ...ref,
          // A head that is pulled out past time zero shows as the magnet will pack it: the clip grows to the right.
          updates: { ...patch, startTime: Math.max(0, patch.startTime ?? 0) },
        })),
      });
    },
    onEnd: clearGestureState,
    onCancel: () => timeline.discardPreview(),
    onRelease({ pointer }) {
      if (result?.deltaTime) return timeline.updateElements(result);
      timeline.discardPreview();
      if (!hasTravelled(event, pointer)) selectByClick(view, event, ref);
    },
  });
}

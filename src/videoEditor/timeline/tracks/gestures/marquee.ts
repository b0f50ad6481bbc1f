import type { MouseEvent } from 'react';
import { boundingRect, type Rect } from '../../../geometry/points';
import { type ElementRef, elementEnd } from '../../../model/elements';
import { followPointer } from '../../view/followPointer';
import { getTrackHeight, type Row } from '../../view/rows';
import { timeToPixels } from '../../view/scale';
import type { TimelineView } from '../../view/TimelineView';
import { isAdditive } from './elementDrag';
import { clearGestureState, useGestureState } from './gestureState';
import { frameAtPointer } from './scrub';

export function findElementsInMarquee({
  rows,
  zoomLevel,
  bounds: { left, top, width, height },
}: {
  rows: readonly Row[];
  zoomLevel: number;
  bounds: Rect;
}): ElementRef[] {
  return rows
    .filter(
      row => !row.track.locked && row.top <= top + height && row.top + getTrackHeight(row.track.type) >= top,
    )
    .flatMap(({ track }) =>
      track.elements
        .filter(element => timeToPixels(element.startTime, zoomLevel) <= left + width)
        .filter(element => timeToPixels(elementEnd(element), zoomLevel) >= left)
        .map(({ id }) => ({ trackId: track.id, elementId: id })),
    );
}

/**
 * A press on empty space: a click moves the playhead there, a drag selects what its band touches. A click that is to add to the selection,
 * and misses, does nothing.
 */
export function pressEmptySpace(view: TimelineView, event: MouseEvent): void {
  if (event.button !== 0) return;
  const { selection, playback, timeline } = view.editor;
  const tracks = timeline.getTracks();
  const before = selection.getSnapshot();
  const kept = isAdditive(event) ? before.selectedElements : [];
  const start = view.contentPoint(event);

  followPointer({
    view,
    press: event,
    autoScroll: true,
    cursor: 'default',
    onMove(pointer) {
      const bounds = boundingRect([start, view.contentPoint(pointer)]);
      useGestureState.setState({ marquee: bounds });
      const touched = findElementsInMarquee({ ...view.state, bounds });
      const elements = [...new Map([...kept, ...touched].map(ref => [ref.elementId, ref])).values()];
      const { selectedIds } = view.state;
      if (
        elements.length !== selectedIds.size ||
        elements.some(({ elementId }) => !selectedIds.has(elementId))
      )
        selection.setSelectedElements({ elements });
    },
    onEnd: clearGestureState,
    onCancel: () => timeline.getTracks() === tracks && selection.restoreSnapshot({ snapshot: before }),
    onRelease({ pointer, didDrag }) {
      if (didDrag || isAdditive(event)) return;
      selection.clearSelection();
      playback.seek({ time: frameAtPointer(view, pointer) });
      view.saveViewState();
    },
  });
}

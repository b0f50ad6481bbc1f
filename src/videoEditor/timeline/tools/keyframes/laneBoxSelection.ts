import type { MouseEvent } from 'react';
import { boundingRect, type Rect } from '../../../geometry/points';
import { followPointer, type Pointer } from '../../view/followPointer';
import { KEYFRAME_LANE_HEIGHT_PX } from '../../view/rows';
import type { KeyframeBlock } from './keyframeDrag';
import { keyframeOffsetPx } from './keyframeMarks';
import { setKeyframeSelection } from './keyframeSelection';

const KEYFRAME_HIT_SIZE_PX = 12;

export const laneMiddle = (lanes: readonly string[], propertyPath: string) =>
  (lanes.indexOf(propertyPath) + 0.5) * KEYFRAME_LANE_HEIGHT_PX;

const touches = (middle: number, from: number, length: number) =>
  middle + KEYFRAME_HIT_SIZE_PX / 2 >= from && middle - KEYFRAME_HIT_SIZE_PX / 2 <= from + length;

/** A press between the diamonds: a click lets go of them, a drag selects what its band touches. */
export function pressLanes(
  { view, element, keyframes }: KeyframeBlock,
  event: MouseEvent,
  lanes: readonly string[],
  showBand: (bounds: Rect | null) => void,
): void {
  if (event.button !== 0) return;
  event.stopPropagation();
  const { selection } = view.editor;
  const area = event.currentTarget;
  const before = selection.getSelectedKeyframes();
  const isAdditive = event.ctrlKey || event.metaKey;
  function pointIn({ clientX, clientY }: Pointer) {
    const { left, top } = area.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }
  const start = pointIn(event);

  followPointer({
    view,
    press: event,
    cursor: 'default',
    onMove(pointer) {
      const band = boundingRect([start, pointIn(pointer)]);
      showBand(band);
      const touched = keyframes
        .filter(({ time }) =>
          touches(keyframeOffsetPx(element, time, view.state.zoomLevel), band.left, band.width),
        )
        .map(({ ref }) => ref)
        .filter(({ propertyPath }) => touches(laneMiddle(lanes, propertyPath), band.top, band.height));
      setKeyframeSelection(selection, isAdditive ? [...before, ...touched] : touched);
    },
    onEnd: () => showBand(null),
    onCancel: () => setKeyframeSelection(selection, before),
    onRelease({ didDrag }) {
      if (!didDrag && !isAdditive && !event.shiftKey) selection.clearKeyframeSelection();
    },
  });
}

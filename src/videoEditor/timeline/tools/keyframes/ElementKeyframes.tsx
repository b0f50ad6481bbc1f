/*
 * Draws a clip's keyframes as diamonds, in one row over the clip and, when it is unfolded, in a
 * lane for each property. Both rows come from the same time-sorted list and start the same drag on
 * a press. While a drag runs, only local state shifts the diamonds; the element itself changes on
 * release and then supplies the new positions. A press on the empty part of a lane starts a box
 * selection, whose rectangle is also local state.
 */
import { useMemo, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { keyframeRefKey } from '../../../animation/readKeyframes';
import { useEditor } from '../../../core/hooks/useEditor';
import { useTimelineSettingsStore } from '../../../core/stores/timelineSettingsStore';
import type { Rect } from '../../../geometry/points';
import type { TimelineElement } from '../../../model/elements';
import { MarqueeBox } from '../../../ui/selection/MarqueeBox';
import { clampToElement } from '../../edits/keyframeCommands';
import { KEYFRAME_LANE_HEIGHT_PX } from '../../view/rows';
import { timeToPixels } from '../../view/scale';
import { useTimelineView, useViewState } from '../../view/viewContext';
import { type KeyframeDragState, pressKeyframe } from './keyframeDrag';
import {
  groupKeyframeIndicators,
  type KeyframeMark,
  keyframeOffsetPx,
  listTimedKeyframes,
} from './keyframeMarks';
import { isAmong } from './keyframeSelection';
import styles from './keyframes.module.css';
import { laneMiddle, pressLanes } from './laneBoxSelection';

/**
 * Narrower clips hide the row of marks, where diamonds would crowd together. The lanes aren't
 * bound by this width.
 */
const KEYFRAME_MARKER_MIN_BLOCK_WIDTH_PX = 40;

interface ElementKeyframesProps {
  element: TimelineElement;
  trackId: string;
  zoomLevel: number;
  isSelected: boolean;
  isLocked: boolean;
}

function KeyframeDiamonds({
  element,
  trackId,
  zoomLevel,
  isLocked,
  hasMarks,
  hasLanes,
}: ElementKeyframesProps & { hasMarks: boolean; hasLanes: boolean }) {
  const view = useTimelineView();
  // The fallback creates a new array on each call, which a comparison by identity would take for a
  // change every time. The shallow comparison treats two empty arrays as equal.
  const lanes = useViewState(
    useShallow(state => state.rows.find(({ track }) => track.id === trackId)?.lanes ?? []),
  );
  const isKeyframeSelected = isAmong(useEditor(editor => editor.selection.getSelectedKeyframes()));
  // Sorted and rebuilt only when the element or the track changes, not on each pointer move of a
  // drag.
  const keyframes = useMemo(() => listTimedKeyframes(trackId, element), [trackId, element]);
  const [drag, setDrag] = useState<KeyframeDragState | null>(null);
  const [band, setBand] = useState<Rect | null>(null);
  const block = { view, element, keyframes };

  function diamond(mark: KeyframeMark, top?: number) {
    // A mark moves as a whole as soon as one of its keyframes is dragged. If the others at that
    // time aren't selected, they part from it only after the release. The shifted time is clamped
    // just as the final move clamps it, so the diamond is drawn where it will land.
    const shift = drag && mark.keyframes.some(drag.isDragged) ? drag.deltaTicks : 0;
    return (
      <button
        key={mark.keyframes.map(keyframeRefKey).join()}
        type="button"
        tabIndex={-1}
        aria-label="选择关键帧"
        aria-pressed={mark.keyframes.some(isKeyframeSelected)}
        className={styles.diamond}
        style={{
          top,
          left: keyframeOffsetPx(element, clampToElement(element, mark.time + shift), zoomLevel),
        }}
        data-timeline-mark
        onMouseDown={event => pressKeyframe(block, event, mark, setDrag)}
      />
    );
  }

  // On a locked track both rows stay visible, but inert takes them out of reach of the pointer and
  // the focus.
  return (
    <>
      {hasMarks && (
        <div className={styles.marks} inert={isLocked} data-keyframe-marks>
          {groupKeyframeIndicators(keyframes).map(mark => diamond(mark))}
        </div>
      )}
      {hasLanes && (
        <div
          role="none"
          className={styles.lanes}
          style={{
            height: lanes.length * KEYFRAME_LANE_HEIGHT_PX,
            backgroundSize: `100% ${KEYFRAME_LANE_HEIGHT_PX}px`,
          }}
          inert={isLocked}
          data-keyframe-lanes
          onMouseDown={event => pressLanes(block, event, lanes, setBand)}
        >
          {keyframes.map(({ ref, time }) =>
            diamond({ time, keyframes: [ref] }, laneMiddle(lanes, ref.propertyPath)),
          )}
          <MarqueeBox box={band && { bounds: band }} />
        </div>
      )}
    </>
  );
}

/** A selected clip shows a diamond for each time that has keyframes; an unfolded one also a lane for each property. */
export function ElementKeyframes(props: ElementKeyframesProps) {
  const { element, isSelected, zoomLevel } = props;
  // Lanes depend on the unfolded state alone and stay when the clip is no longer selected.
  const hasLanes = useTimelineSettingsStore(state => state.expandedElementIds.has(element.id));
  const hasMarks =
    isSelected && timeToPixels(element.duration, zoomLevel) >= KEYFRAME_MARKER_MIN_BLOCK_WIDTH_PX;
  // The inner component mounts only when there is something to show, so other clips don't pay for
  // its subscriptions and its sorted list.
  return (hasMarks || hasLanes) && <KeyframeDiamonds {...props} hasMarks={hasMarks} hasLanes={hasLanes} />;
}

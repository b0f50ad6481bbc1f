/*
 * Handles a mouse press on a keyframe diamond, which turns out to be either a click or a drag. The
 * press settles the selection and collects the keyframes to move. Moves then compute a snapped
 * distance in whole frames that is only displayed, and the release applies the last distance as
 * one batch command. A release without a drag seeks the playhead and updates the selection
 * instead.
 */
import type { MouseEvent } from 'react';
import { BatchCommand } from '../../../core/commands/BatchCommand';
import { elementEnd, type TimelineElement } from '../../../model/elements';
import { snapTimeToFrame } from '../../../model/frames';
import type { KeyframeRef } from '../../../model/keyframes';
import type { MediaTime } from '../../../model/time';
import { clampToElement, MoveKeyframeCommand } from '../../edits/keyframeCommands';
import { followPointer } from '../../view/followPointer';
import { createSnapper } from '../../view/snapper';
import { collectSnapPoints, playheadSnapPoint, type SnapPoint } from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';
import type { KeyframeMark, TimedKeyframe } from './keyframeMarks';
import {
  isAmong,
  selectKeyframeRange,
  setKeyframeSelection,
  toggleKeyframeSelection,
} from './keyframeSelection';

export interface KeyframeDragState {
  isDragged(keyframe: KeyframeRef): boolean;
  deltaTicks: MediaTime;
}

/** The keyframes of one block. */
export interface KeyframeBlock {
  view: TimelineView;
  element: TimelineElement;
  keyframes: readonly TimedKeyframe[];
}

/** The first dragged keyframe is pulled to the playhead, the clip's ends and the keyframes that stay. */
function createKeyframeSnapper(
  { view, element, keyframes }: KeyframeBlock,
  dragged: readonly TimedKeyframe[],
) {
  const { startTime } = element;
  // Only this keyframe snaps, and the others follow at the same distance. With nothing to drag,
  // the anchor falls back to the clip's start, but the snapper is then not used.
  const anchorTime = startTime + (dragged[0]?.time ?? 0);
  // Compares by identity, which works because the dragged items are taken from this same array.
  const staying = keyframes.filter(keyframe => !dragged.includes(keyframe));
  // Points at the anchor's own time are filtered out below, since they would hold the keyframe at
  // the place it is being dragged from.
  const snapPoints = collectSnapPoints({
    sources: [
      () => playheadSnapPoint({ playheadTime: view.editor.playback.getCurrentTime() }),
      () => [
        { time: startTime, type: 'element-start' },
        { time: elementEnd(element), type: 'element-end' },
      ],
      () => staying.map(({ time }): SnapPoint => ({ time: startTime + time, type: 'keyframe' })),
    ],
  }).filter(({ time }) => time !== anchorTime);
  return createSnapper(view, { edges: [anchorTime], snapPoints });
}

function moveKeyframes(
  { view, element }: KeyframeBlock,
  dragged: readonly TimedKeyframe[],
  delta: MediaTime,
): void {
  // Each keyframe is clamped on its own, so those pushed against a limit can draw closer together.
  // Keyframes that end up where they were get no command, and if none is left, nothing is
  // executed.
  const commands = dragged.flatMap(({ ref, time }) => {
    const nextTime = clampToElement(element, time + delta);
    return nextTime === time ? [] : new MoveKeyframeCommand({ ...ref, nextTime });
  });
  if (commands.length > 0) view.editor.command.execute({ command: new BatchCommand(commands) });
}

/** A press on a diamond: a click selects it and takes the playhead there, a drag moves the selected keyframes. */
export function pressKeyframe(
  block: KeyframeBlock,
  event: MouseEvent,
  mark: KeyframeMark,
  showDrag: (drag: KeyframeDragState | null) => void,
): void {
  if (event.button !== 0) return;
  // Keeps the press from reaching the lanes behind the diamond, which would start a box selection.
  event.stopPropagation();
  const { view, element, keyframes } = block;
  const { selection, playback, timeline } = view.editor;
  const isMultiKey = event.ctrlKey || event.metaKey;
  // A function, because the answer is needed both before and after the selection may change below.
  const isMarkSelected = () => mark.keyframes.some(isAmong(selection.getSelectedKeyframes()));
  // A plain press on an unselected mark selects it at once, so that it can be dragged in the same
  // gesture. A mark already selected keeps the whole selection for the drag, and with a modifier
  // key the change waits for the click.
  if (!isMarkSelected() && !isMultiKey && !event.shiftKey) setKeyframeSelection(selection, mark.keyframes);

  // Looked up in this block, so selected keyframes of other clips stay where they are. After a
  // modified press on an unselected mark the list is empty, and dragging does nothing.
  const dragged = (isMarkSelected() ? selection.getSelectedKeyframes() : []).flatMap(selected => {
    const isIt = isAmong([selected]);
    return keyframes.find(({ ref }) => isIt(ref)) ?? [];
  });
  const isDragged = isAmong(dragged.map(({ ref }) => ref));
  const snap = createKeyframeSnapper(block, dragged);
  // Movement is measured from the pressed time, so grabbing a diamond off its centre doesn't make
  // it jump.
  const pressTime = view.timeFromRulerX(event.clientX);
  // Shared by the two callbacks: the release applies exactly the distance that the last move
  // displayed.
  let deltaTicks = 0;

  function click() {
    // The playhead goes to the keyframe's own frame: the one before may still show another clip.
    const time = timeline.getShownFrameTime(element.startTime + mark.time, timeline.getTracks());
    playback.seek({ time });
    const orderedKeyframes = keyframes.map(({ ref }) => ref);
    if (event.shiftKey)
      selectKeyframeRange(selection, {
        orderedKeyframes,
        targetKeyframes: mark.keyframes,
        isAdditive: isMultiKey,
      });
    else toggleKeyframeSelection(selection, { keyframes: mark.keyframes, isMultiKey });
  }

  followPointer({
    view,
    press: event,
    cursor: 'ew-resize',
    onMove(pointer) {
      if (dragged.length === 0) return;
      const { delta, snapPoint } = snap(view.timeFromRulerX(pointer.clientX) - pressTime, pointer);
      // The distance is rounded, not the resulting time, so a keyframe lying between two frames
      // keeps its offset from the frame grid. This comes after snapping and can shift the result
      // slightly off the snap point.
      deltaTicks = snapTimeToFrame({ time: delta, fps: view.fps });
      view.showSnapPoint(snapPoint);
      showDrag({ isDragged, deltaTicks });
    },
    onEnd: () => showDrag(null),
    onRelease: ({ didDrag }) => (didDrag ? moveKeyframes(block, dragged, deltaTicks) : click()),
  });
}

/*
 * Selects blocks by click and moves them by drag. A press is handed to `followPointer`; the first
 * move builds the group and opens a drag, each move plans anew against the tracks read at that
 * opening, and the release either commits the last plan or counts as a click. A plan leads from
 * the pointer's time through frame and edge snapping to a drop target, and from there to a group
 * move. Until the commit, only the two gesture stores, the snap mark and the selection change.
 */
import type { MouseEvent } from 'react';
import { useTimelineSettingsStore } from '../../../core/stores/timelineSettingsStore';
import { type ElementRef, elementEnd } from '../../../model/elements';
import { snapTimeToFrame } from '../../../model/frames';
import type { MediaTime } from '../../../model/time';
import type { SceneTracks, TimelineTrack } from '../../../model/tracks';
import { followPointer, hasTravelled, type Pointer } from '../../view/followPointer';
import { getTrackHeight, targetRowTop, trackRowTop } from '../../view/rows';
import { timeToPixelPosition } from '../../view/scale';
import { seamSnapPoint } from '../../view/snapping';
import { type TimelineView, WINDOW_STEP_PX } from '../../view/TimelineView';
import { computeDropTarget } from './dropTarget';
import { clearGestureState, dragOffsets, useGestureState } from './gestureState';
import {
  buildMoveGroup,
  type GroupMoveResult,
  isInPlaceOfOwnTrack,
  listObstacles,
  type MoveGroup,
  resolveGroupMove,
} from './groupMove';
import { createEdgeSnapper, planBesideClips } from './snapTargets';

/** Nothing is written to the cut until `commit`: the blocks follow the pointer by their styles. */
function beginDrag(
  view: TimelineView,
  tracks: SceneTracks,
  group: MoveGroup,
  press: Pointer,
  pressTime: MediaTime,
) {
  const { element: anchor } = group.anchor;
  // Built once per drag, so the store receives the same object with each move and a selector on it
  // sees no change.
  const dragged = { ids: group.ids, trackIds: new Set(group.members.map(({ trackId }) => trackId)) };
  const others = group.members.map(({ element }) => element).filter(element => element !== anchor);
  const edges = [anchor, ...others].flatMap(element => [element.startTime, elementEnd(element)]);
  const snap = createEdgeSnapper(view, { tracks, excludeElementIds: group.ids, edges });
  let result: GroupMoveResult | null = null;
  let yByElementId = new Map<string, number>();

  function planAt(pointer: Pointer, time: MediaTime, track?: TimelineTrack) {
    const { rows, zoomLevel } = view.state;
    const { mainTrackMagnetEnabled: mainTrackMagnet } = useTimelineSettingsStore.getState();
    // The frame is chosen for the anchor's new start, not for the distance, so a clip that began
    // between two frames does not carry its odd remainder along.
    const moved = snapTimeToFrame({ time, fps: view.fps }) - anchor.startTime;
    const { delta, snapPoint } = snap(moved, pointer, track);
    const wish = anchor.startTime + delta;
    const target = computeDropTarget({
      rows,
      tracks: listObstacles({ group, tracks, mainTrackMagnet }),
      zoomLevel,
      mainTrackMagnet,
      point: view.contentPoint(pointer),
      elementType: anchor.type,
      elementDuration: anchor.duration,
      startTime: Math.max(group.earliestStart, wish),
      verticalDragDirection: pointer.clientY < press.clientY ? 'up' : 'down',
    });
    // The group move gets the wish before any clamping, since it applies the group's earliest
    // start itself. At a main track seam it gets the raw pointer time, so that snapping does not
    // sway which seam is nearest.
    const dropTarget = { ...target, xPosition: target.isMainTrackSeam ? time : wish };
    const move = resolveGroupMove({ group, tracks, dropTarget, mainTrackMagnet });
    return { wish, snapPoint, dropTarget, move };
  }

  function update(pointer: Pointer) {
    const { rows, zoomLevel } = view.state;
    // Keeps the grabbed spot under the pointer: a clip that starts at 4 s, pressed at 5 s and
    // dragged to 7 s, gives 6 s.
    const time = anchor.startTime + view.timeFromRulerX(pointer.clientX) - pressTime;
    const { wish, snapPoint, dropTarget, move } = planBesideClips(
      view,
      pointer,
      track => planAt(pointer, time, track),
      plan => plan.move?.createTracks.length === 0,
    );
    // A null plan replaces an earlier valid one, so a release here commits nothing, though the
    // blocks keep the rows of the last valid plan.
    result = move;
    if (result) {
      yByElementId = new Map();
      for (const { elementId, displayIndex, track } of group.members) {
        const row = result.rowsByElementId.get(elementId);
        const top = row && targetRowTop(rows, row, getTrackHeight(track.type));
        // Relative to the member's own row: going from a top of 100 to one of 40 gives -60.
        if (top !== undefined) yByElementId.set(elementId, top - trackRowTop(rows, displayIndex));
      }
    }
    const start = result?.anchorStartTime ?? Math.max(group.earliestStart, wish);
    // With packed shots the line marks the seam, and the block stays in the hand.
    const shown = result?.seam !== undefined ? Math.max(group.earliestStart, time) : start;
    const x = timeToPixelPosition(shown, zoomLevel) - timeToPixelPosition(anchor.startTime, zoomLevel);
    dragOffsets.setState({ x, yByElementId });
    useGestureState.setState({
      dragged,
      coarseShift: Math.round(x / WINDOW_STEP_PX) * WINDOW_STEP_PX,
      newTrackIndex: result ? (result.createTracks[0]?.index ?? null) : dropTarget.trackIndex,
    });
    // The snap mark shows only if the anchor really starts at the snapped time, not after a clamp
    // or another correction.
    if (result?.seam !== undefined) view.showSnapPoint(seamSnapPoint(result.seam));
    else view.showSnapPoint(start === wish ? snapPoint : null);
  }

  function commit() {
    if (!result) return;
    // A new track has an id of its own, so a move to it looks like a change of track. If it would
    // merely replace the track that the group empties, only a changed start is worth a commit.
    const changesTrack =
      result.moves.some(move => move.sourceTrackId !== move.targetTrackId) &&
      !isInPlaceOfOwnTrack(group, result, tracks);
    if (changesTrack || result.anchorStartTime !== anchor.startTime)
      view.editor.timeline.moveElements(result);
  }

  return { update, commit };
}

/** Whether a click takes a clip into the selection or out of it, and a band adds to it. */
export const isAdditive = ({ ctrlKey, metaKey, shiftKey }: MouseEvent) => ctrlKey || metaKey || shiftKey;

export function selectByClick(
  { editor: { selection } }: TimelineView,
  event: MouseEvent,
  ref: ElementRef,
): void {
  // Without a modifier the list starts empty, and the clip ends up selected alone. With one, a
  // shorter list shows that the clip was selected and now goes: from a and b, a click on b leaves
  // a.
  const kept = isAdditive(event) ? selection.getSelectedElements() : [];
  const others = kept.filter(({ elementId }) => elementId !== ref.elementId);
  selection.setSelectedElements({ elements: others.length < kept.length ? others : [...others, ref] });
}

/** A press on a block: a click selects it, a drag moves it with the rest of the selection. Answers as `followPointer`. */
export function pressElement(view: TimelineView, event: MouseEvent, ref: ElementRef) {
  if (event.button !== 0) return undefined;
  event.stopPropagation();
  const { selection, timeline } = view.editor;
  // A click with a modifier is settled at the press, so the release must not toggle it again. A
  // plain press waits for the release, which lets a drag take along all that is selected.
  if (isAdditive(event)) selectByClick(view, event, ref);
  const pressTime = view.timeFromRulerX(event.clientX);
  // Auto-scroll can move the content under a resting pointer, so the release compares these as
  // well as the pointer's travel.
  const { scrollLeft, scrollTop } = view;
  let drag: ReturnType<typeof beginDrag> | undefined;

  function start() {
    // Must come before the group is built, which reads the selection: dragging an unselected clip
    // moves that clip alone.
    if (!view.state.selectedIds.has(ref.elementId)) selection.setSelectedElements({ elements: [ref] });
    const tracks = timeline.getTracks();
    const group =
      tracks && buildMoveGroup({ tracks, anchorRef: ref, selectedElements: selection.getSelectedElements() });
    // No group comes back for a clip on a locked track, so there is no drag; `??=` then asks again
    // with the next move.
    return tracks && group ? beginDrag(view, tracks, group, event, pressTime) : undefined;
  }

  return followPointer({
    view,
    press: event,
    autoScroll: true,
    cursor: 'grabbing',
    onMove(pointer) {
      drag ??= start();
      drag?.update(pointer);
    },
    onEnd: clearGestureState,
    onRelease({ pointer }) {
      const hasScrolled = view.scrollLeft !== scrollLeft || view.scrollTop !== scrollTop;
      if (drag && (hasTravelled(event, pointer) || hasScrolled)) drag.commit();
      else if (!isAdditive(event)) selectByClick(view, event, ref);
    },
  });
}

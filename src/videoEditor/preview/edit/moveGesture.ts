import { isOnLockedTrack } from '../../actions/editableSelection';
import type { EditorCore } from '../../core/EditorCore';
import type { ElementWithBounds } from '../../geometry/elementBounds';
import { addPoints, subtractPoints } from '../../geometry/points';
import { snapPosition } from '../../geometry/snapping';
import { type ElementRef, isVisualElement, sameElementRef } from '../../model/elements';
import { applyValuesAtPlayhead } from '../../timeline/edits/applyValuesAtPlayhead';
import { centerPosition } from './boundsFrame';
import { transformAt } from './shownElements';
import type { CanvasGesture } from './useCanvasGesture';

/** In screen pixels. */
const PREVIEW_DRAG_THRESHOLD = 3;

const refOf = ({ trackId, elementId }: ElementRef): ElementRef => ({ trackId, elementId });

/**
 * For a press on `hits`, the topmost first. A click selects the topmost; a drag prefers one that is selected already,
 * and takes the rest of the selection along.
 */
export function createMoveGesture(editor: EditorCore, hits: readonly ElementWithBounds[]): CanvasGesture {
  const { selection, timeline, playback } = editor;
  const selected = selection.getSelectedElements();
  const selectedHit = hits.find(hit => selected.some(ref => sameElementRef(ref, hit)));
  const target = selectedHit ?? hits[0];
  const topmost = hits.slice(0, 1).map(refOf);

  function beginMove() {
    if (!selectedHit) selection.setSelectedElements({ elements: topmost });
    const elements = (selectedHit ? selected : topmost).filter(ref => !isOnLockedTrack(editor, ref));
    return timeline
      .getElementsWithTracks({ elements })
      .flatMap(({ element, ...ref }) =>
        isVisualElement(element)
          ? [{ ...refOf(ref), element, start: transformAt(element, playback.getCurrentTime()).position }]
          : [],
      );
  }
  const { fps } = editor.project.getActive().settings;
  let moved: ReturnType<typeof beginMove> | undefined;

  return {
    threshold: PREVIEW_DRAG_THRESHOLD,
    onClick: () => selection.setSelectedElements({ elements: topmost }),
    onMove({ origin, pointer, canvasSize, snapping }) {
      if (!target) return [];
      moved ??= beginMove();
      const { bounds } = target;
      const travel = subtractPoints(pointer, origin);
      // The target's outline snaps, and all go as far as it does.
      const anchorOffset = centerPosition(bounds, canvasSize);
      const snapped =
        snapping &&
        snapPosition({
          ...snapping,
          proposedPosition: travel,
          anchorOffset,
          elementSize: bounds,
          rotation: bounds.rotation,
        });
      timeline.previewElements({
        updates: moved.map(({ element, start, ...ref }) => {
          const { x, y } = addPoints(start, snapped?.snappedPosition ?? travel);
          const values = { 'transform.positionX': x, 'transform.positionY': y };
          return {
            ...ref,
            updates: applyValuesAtPlayhead({ element, playheadTime: playback.getCurrentTime(), fps, values }),
          };
        }),
      });
      return snapped?.activeLines ?? [];
    },
  };
}

import { type PointerEvent as ReactPointerEvent, useLayoutEffect, useRef } from 'react';
import { usePointerDrag } from '@/kit/pointerDrag';
import { offerInteractionCancel } from '../../actions/interactionCancel';
import { useEditor } from '../../core/hooks/useEditor';
import type { Point, Size } from '../../geometry/points';
import type { SnapLine, SnapThreshold } from '../../geometry/snapping';
import type { SceneTracks } from '../../model/tracks';
import { usePreviewViewport } from '../viewport/usePreviewViewport';

export const SNAP_THRESHOLD_PX = 8;

export interface Snapping {
  canvasSize: Size;
  snapThreshold: SnapThreshold;
}

export interface GestureMove {
  /** The press and the pointer, in canvas pixels. */
  origin: Point;
  pointer: Point;
  canvasSize: Size;
  /** Null while Shift is held. */
  snapping: Snapping | null;
}

export interface CanvasGesture {
  /** In screen pixels. */
  threshold?: number;
  /** Previews the edit, and answers the guides to show. */
  onMove(move: GestureMove): SnapLine[];
  onClick?(origin: Point): void;
}

export interface SnapLineReporter {
  onSnapLinesChange(lines: SnapLine[]): void;
}

/** Answers how to start a live edit: one step of the history on release, and none on Escape or when its editor goes. */
export function useCanvasGesture({ onSnapLinesChange }: SnapLineReporter) {
  const { timeline, project } = useEditor();
  const drag = usePointerDrag(offerInteractionCancel);
  const viewport = usePreviewViewport();
  // The wheel may zoom or pan in the middle of a drag.
  const latest = useRef(viewport);
  useLayoutEffect(() => {
    latest.current = viewport;
  });

  return (press: ReactPointerEvent, { threshold, onMove, onClick }: CanvasGesture): void => {
    const origin = viewport.screenToCanvas(press);
    if (!origin) return;
    // Taken at the first move: the press itself may still commit a field that it leaves.
    let tracks: SceneTracks | undefined;
    // A key may delete, split or undo in the middle of the drag, whose values would bring the old element back.
    const isOvertaken = () => timeline.getTracks() !== tracks;
    drag.start(press, {
      threshold,
      onMove(event) {
        tracks ??= timeline.getTracks();
        if (isOvertaken()) return drag.cancel();
        const pointer = latest.current.screenToCanvas(event);
        if (!pointer) return;
        const { canvasSize } = project.getActive().settings;
        const snapThreshold = latest.current.screenPixelsToLogicalThreshold({
          screenPixels: SNAP_THRESHOLD_PX,
        });
        onSnapLinesChange(
          onMove({
            origin,
            pointer,
            canvasSize,
            snapping: event.shiftKey ? null : { canvasSize, snapThreshold },
          }),
        );
      },
      onEnd(outcome) {
        if (outcome === 'click') onClick?.(origin);
        if (!tracks) return;
        if (outcome === 'release' && !isOvertaken()) timeline.commitPreview();
        else timeline.discardPreview();
        onSnapLinesChange([]);
      },
    });
  };
}

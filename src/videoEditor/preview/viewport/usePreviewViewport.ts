/*
 * Computes how the canvas lies in the preview viewport and offers the operations that zoom and pan
 * it. State holds the chosen zoom and centre; scale, scene box and flags are derived from them and
 * the sizes. Edits pass through change, which settles the view within its limits, and the
 * conversions between spaces use the same scale and box as the drawn scene. The result is shared
 * through a context.
 */
import { createContext, type PointerEvent, type RefObject, use, useMemo, useState } from 'react';
import { usePointerDrag } from '@/kit/pointerDrag';
import { offerInteractionCancel } from '../../actions/interactionCancel';
import { addPoints, type Point, scalePoint } from '../../geometry/points';
import {
  canvasCenter,
  computeFitScale,
  computeSceneBox,
  PREVIEW_ZOOM_STEP,
  settleView,
  type View,
} from './viewGeometry';

// Four spaces: the screen's (a pointer's client coordinates), the overlay's (pixels of the viewport), the canvas's
// (output pixels from its corner) and that of positions (output pixels from its centre).

/** The middle one: the primary button belongs to the elements. */
const PAN_POINTER_BUTTON = 1;
/**
 * Zooms come out of divisions, so a view meant to be exactly 1 may miss it by a rounding error.
 */
const TOLERANCE = 0.001;

interface ViewportInput {
  canvasWidth: number;
  canvasHeight: number;
  viewportWidth: number;
  viewportHeight: number;
  viewportRef: RefObject<HTMLElement | null>;
}

export function usePreviewViewportGeometry({
  canvasWidth,
  canvasHeight,
  viewportWidth,
  viewportHeight,
  viewportRef,
}: ViewportInput) {
  // The object's identity stands for the size: viewOf compares it with the one saved beside the
  // view. A new object on each render would void the chosen view each time.
  const canvas = useMemo(() => ({ width: canvasWidth, height: canvasHeight }), [canvasWidth, canvasHeight]);
  const [chosen, setChosen] = useState<{ canvas: object; view: View }>();
  const [isPanning, setPanning] = useState(false);
  const drag = usePointerDrag(offerInteractionCancel);

  return useMemo(() => {
    const sizes = { canvas, viewport: { width: viewportWidth, height: viewportHeight } };
    const fitted: View = { zoom: 1, center: canvasCenter(canvas) };
    // A view that was chosen for another canvas size is void.
    const viewOf = (state: typeof chosen) =>
      settleView(state?.canvas === canvas ? state.view : fitted, sizes);
    // Works from the state handed to the updater, so calls made before the next render add up: two
    // zoomIn calls at zoom 1 give 1.25 and then 1.5625.
    const change = (edit: (view: View) => Partial<View>) =>
      setChosen(state => ({ canvas, view: settleView({ ...viewOf(state), ...edit(viewOf(state)) }, sizes) }));

    const { zoom, center } = viewOf(chosen);
    const fitScale = computeFitScale(sizes);
    const scale = fitScale * zoom;
    const scene = computeSceneBox(center, scale, sizes);
    const canPan = zoom > 1 + TOLERANCE;
    // Screen pixels become canvas pixels: at scale 0.5 a delta of 10 moves the point by 20.
    const shifted = (from: Point, screenDelta: Point) => addPoints(from, scalePoint(screenDelta, 1 / scale));
    const scaleZoom = ({ factor }: { factor: number }) => change(view => ({ zoom: view.zoom * factor }));
    // A percentage refers to canvas pixels, zoom to the fitted size: with a fitScale of 0.5, 100
    // percent becomes zoom 2. settleView may still limit it.
    const setViewportPercent = ({ percent }: { percent: number }) =>
      change(() => ({ zoom: percent / 100 / fitScale }));
    const canvasToOverlay = ({ x, y }: Point): Point => ({
      x: scene.sceneLeft + x * scale,
      y: scene.sceneTop + y * scale,
    });

    return {
      ...scene,
      viewportSize: sizes.viewport,
      zoomPercent: Math.round(scale * 100),
      isAtFit: Math.abs(zoom - 1) <= TOLERANCE,
      isAtActualSize: Math.abs(scale - 1) <= TOLERANCE,
      canPan,
      isPanning,

      scaleZoom,
      setViewportPercent,
      zoomIn: () => scaleZoom({ factor: PREVIEW_ZOOM_STEP }),
      zoomOut: () => scaleZoom({ factor: 1 / PREVIEW_ZOOM_STEP }),
      setActualSize: () => setViewportPercent({ percent: 100 }),
      fitToScreen: () => change(() => fitted),
      // Keeps the zoom, since change merges the returned part into the current view.
      resetPan: () => change(() => ({ center: fitted.center })),
      panByScreenDelta(delta: Point) {
        if (canPan) change(view => ({ center: shifted(view.center, delta) }));
      },
      handlePanPointerDown(press: PointerEvent) {
        if (press.button !== PAN_POINTER_BUTTON || !canPan) return;
        press.preventDefault();
        press.stopPropagation();
        // The handlers keep the centre, scale and press point of the moment of pressing, and a
        // move applies the whole distance since then, so nothing accumulates. Dragging 30 pixels
        // to the right at scale 0.5 lowers center.x by 60, and the picture follows the pointer.
        drag.start(press, {
          onMove: ({ clientX, clientY }) =>
            change(() => ({
              center: shifted(center, { x: press.clientX - clientX, y: press.clientY - clientY }),
            })),
          onEnd: () => setPanning(false),
        });
        setPanning(true);
      },

      canvasToOverlay,
      // Positions count from the canvas centre, which fitted.center holds: on a 1920×1080 canvas,
      // position (0, 0) is canvas point (960, 540).
      positionToOverlay: (position: Point) => canvasToOverlay(addPoints(position, fitted.center)),
      // Undoes canvasToOverlay after taking off the viewport's place on the screen. Null while the
      // element is not mounted.
      screenToCanvas({ clientX, clientY }: { clientX: number; clientY: number }): Point | null {
        const box = viewportRef.current?.getBoundingClientRect();
        if (!box) return null;
        return {
          x: (clientX - box.left - scene.sceneLeft) / scale,
          y: (clientY - box.top - scene.sceneTop) / scale,
        };
      },
      /** Screen pixels per canvas pixel. */
      getDisplayScale: () => scale,
      // Keeps a distance equally large on the screen at different zooms: 8 screen pixels at scale
      // 0.5 are 16 canvas pixels.
      screenPixelsToLogicalThreshold: ({ screenPixels }: { screenPixels: number }): Point => ({
        x: screenPixels / scale,
        y: screenPixels / scale,
      }),
    };
  }, [canvas, viewportWidth, viewportHeight, viewportRef, chosen, isPanning, drag]);
}

export type PreviewViewportState = ReturnType<typeof usePreviewViewportGeometry>;

export const PreviewViewportContext = createContext<PreviewViewportState | null>(null);

export function usePreviewViewport(): PreviewViewportState {
  const viewport = use(PreviewViewportContext);
  if (!viewport) throw new Error('usePreviewViewport needs a PreviewCanvas around it');
  return viewport;
}

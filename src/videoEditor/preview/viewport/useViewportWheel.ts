/*
 * Gathers wheel events into one pending record and applies it to the viewport in an animation
 * frame. The listener stays on the element across renders, while the two effect events read the
 * latest viewport, so a zoom does not attach it anew.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { addPoints, type Point } from '../../geometry/points';
import { clamp } from '../../model/numbers';
import type { PreviewViewportState } from './usePreviewViewport';

const LINE_HEIGHT_PX = 16;
const MAX_ZOOM_DELTA = 30;
const ZOOM_DIVISOR = 300;

function deltaInPixels({ deltaX, deltaY, deltaMode }: WheelEvent, page: HTMLElement): Point {
  // The index is the event's deltaMode: pixels, lines or pages. Three lines come to 48 pixels.
  const unit = (pageSize: number) => [1, LINE_HEIGHT_PX, pageSize][deltaMode] ?? 1;
  return { x: deltaX * unit(page.clientWidth), y: deltaY * unit(page.clientHeight) };
}

/** The wheel zooms with Ctrl or ⌘ and pans otherwise, one step for each display frame. */
export function useViewportWheel(
  viewportRef: RefObject<HTMLElement | null>,
  viewport: PreviewViewportState,
): void {
  const canPan = useEffectEvent(() => viewport.canPan);
  const apply = useEffectEvent(({ zoom, pan }: { zoom: number; pan: Point }) => {
    // The exponential makes equal steps up and down cancel out. A sum of 30 or more gives
    // exp(-0.1), about 0.905, so one frame changes the zoom by roughly a tenth at most.
    if (zoom)
      viewport.scaleZoom({ factor: Math.exp(-clamp(zoom, -MAX_ZOOM_DELTA, MAX_ZOOM_DELTA) / ZOOM_DIVISOR) });
    if (pan.x || pan.y) viewport.panByScreenDelta(pan);
  });

  useEffect(() => {
    const element = viewportRef.current;
    if (!element) return;
    let pending: { zoom: number; pan: Point; frame: number } | null = null;

    function flush() {
      if (pending) apply(pending);
      pending = null;
    }
    const gather = (event: WheelEvent) => {
      const isZoom = event.ctrlKey || event.metaKey;
      // Left before preventDefault, so the wheel keeps its usual effect when there is nothing to
      // pan.
      if (!isZoom && !canPan()) return;
      event.preventDefault();
      const delta = deltaInPixels(event, element);
      // The first event of a batch requests the frame; later ones add to the record until flush
      // clears it.
      pending ??= { zoom: 0, pan: { x: 0, y: 0 }, frame: requestAnimationFrame(flush) };
      if (isZoom) pending.zoom += delta.y;
      else pending.pan = addPoints(pending.pan, delta);
    };

    // preventDefault needs a listener that is not passive.
    element.addEventListener('wheel', gather, { capture: true, passive: false });
    return () => {
      element.removeEventListener('wheel', gather, { capture: true });
      // A frame left over would apply its step after the cleanup.
      if (pending) cancelAnimationFrame(pending.frame);
    };
  }, [viewportRef]);
}

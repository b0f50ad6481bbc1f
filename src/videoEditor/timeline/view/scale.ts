import { clamp } from '../../model/numbers';
import { type MediaTime, mediaTimeFromSeconds, TICKS_PER_SECOND } from '../../model/time';

export const BASE_PIXELS_PER_SECOND = 50;
/** A short cut still zooms out this far. */
export const DEFAULT_MIN_ZOOM = 0.2;
export const MAX_ZOOM = 40;
export const ZOOM_STEP_FACTOR = 1.5;
/** From this slider position on, zooming keeps the playhead where it is on screen. */
export const PLAYHEAD_ANCHOR_THRESHOLD = 0.15;

/** Browsers lay out nothing wider than 33 million pixels, and draw inexactly well before that. */
const MAX_CUT_WIDTH_PX = 10_000_000;
const FITTED_SHARE_OF_VIEW = 0.85;

export const pixelsPerSecondAt = (zoom: number) => BASE_PIXELS_PER_SECOND * zoom;

export const timeToPixels = (time: MediaTime, zoom: number) =>
  (time / TICKS_PER_SECOND) * pixelsPerSecondAt(zoom);

/** A length within a block as a CSS percentage, so that what is drawn there stretches with the block. */
export const shareOf = (pixels: number, blockWidth: number) => `${(100 * pixels) / blockWidth}%`;

/** Whole pixels, so that a clip's edge, the playhead and a tick of the same time coincide. */
export const timeToPixelPosition = (time: MediaTime, zoom: number) => Math.round(timeToPixels(time, zoom));

export const pixelsToTime = (pixels: number, zoom: number): MediaTime =>
  mediaTimeFromSeconds({ seconds: pixels / pixelsPerSecondAt(zoom) });

export const clampZoom = (zoom: number, minZoom: number, maxZoom = MAX_ZOOM) => clamp(zoom, minZoom, maxZoom);

/** Equal steps of the slider multiply the zoom by the same factor. */
export const zoomToSliderPosition = (zoom: number, minZoom: number, maxZoom = MAX_ZOOM) =>
  clamp(Math.log(zoom / minZoom) / Math.log(maxZoom / minZoom), 0, 1);

export const sliderPositionToZoom = (position: number, minZoom: number, maxZoom = MAX_ZOOM) =>
  minZoom * (maxZoom / minZoom) ** clamp(position, 0, 1);

/** Zoomed all the way out, the whole cut is in view. */
export function zoomLimits({ duration, viewportWidth }: { duration: MediaTime; viewportWidth: number }) {
  const width = Math.max(1, timeToPixels(duration, 1));
  return {
    minZoom: Math.min(DEFAULT_MIN_ZOOM, (Math.max(100, viewportWidth) * FITTED_SHARE_OF_VIEW) / width),
    maxZoom: Math.min(MAX_ZOOM, MAX_CUT_WIDTH_PX / width),
  };
}

/** Scrolling up zooms in. A notch of a mouse wheel counts no more than a brisk pinch. */
export function wheelZoomFactor({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>): number {
  const isInLines = deltaMode === 1;
  return Math.exp(-clamp(deltaY * (isInLines ? 16 : 1), -30, 30) / 300);
}

import type { Box } from '@/canvas/model/geometry';
import type { CanvasViewport, Point, Size } from '@/canvas/model/records';
import { centreOf, clamp } from '../boxes';

/** Only a canvas that needs it to be seen whole goes below `usual`. */
export const zoomLimits = { smallest: 0.01, usual: 0.1, largest: 4 };

export function visibleBox({ x, y, zoom }: CanvasViewport, { width, height }: Size): Box {
  return { x: -x / zoom, y: -y / zoom, width: width / zoom, height: height / zoom };
}

/** A box of the canvas in the pixels of the pane. */
export function onScreen(box: Box, { x, y, zoom }: CanvasViewport): Box {
  return { x: box.x * zoom + x, y: box.y * zoom + y, width: box.width * zoom, height: box.height * zoom };
}

export function centredOn(point: Point, zoom: number, { width, height }: Size): CanvasViewport {
  return { x: width / 2 - point.x * zoom, y: height / 2 - point.y * zoom, zoom };
}

export interface FitOptions {
  /** The room around the box, as a share of its size. */
  padding?: number;
  maxZoom?: number;
}

export function fitted(
  box: Box,
  pane: Size,
  { padding = 0.2, maxZoom = 1 }: FitOptions = {},
): CanvasViewport {
  const zoom = Math.min(pane.width / box.width, pane.height / box.height) / (1 + padding);
  return centredOn(centreOf(box), clamp(zoom, zoomLimits.smallest, maxZoom), pane);
}

/** What lies under this point of the pane stays there. */
export function zoomedAt(viewport: CanvasViewport, point: Point, zoom: number): CanvasViewport {
  const factor = zoom / viewport.zoom;
  return { x: point.x - (point.x - viewport.x) * factor, y: point.y - (point.y - viewport.y) * factor, zoom };
}

const revealMargin = 24;

function shiftInto(start: number, length: number, room: number): number {
  if (start < revealMargin) return revealMargin - start;
  // The left and the top edge win when not all can be seen.
  return Math.max(revealMargin - start, Math.min(0, room - revealMargin - start - length));
}

/** The viewport moved just far enough to show the box. */
export function revealing(box: Box, viewport: CanvasViewport, pane: Size): CanvasViewport {
  const { x, y, width, height } = onScreen(box, viewport);
  return {
    x: viewport.x + shiftInto(x, width, pane.width),
    y: viewport.y + shiftInto(y, height, pane.height),
    zoom: viewport.zoom,
  };
}

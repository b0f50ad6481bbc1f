import { centreOf } from '@/canvas/model/boxes';
import type { Box } from '@/canvas/model/geometry';
import type { CanvasViewport, Point, Size } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';

/** The zoom goes below `usual` only where the whole canvas wouldn't fit otherwise. */
export const zoomLimits = { smallest: 0.01, usual: 0.1, largest: 4 };

export function visibleBox({ x, y, zoom }: CanvasViewport, { width, height }: Size): Box {
  return { x: -x / zoom, y: -y / zoom, width: width / zoom, height: height / zoom };
}

/** A box of the canvas in the pixels of the pane. */
export function onScreen(box: Box, { x, y, zoom }: CanvasViewport): Box {
  return { x: box.x * zoom + x, y: box.y * zoom + y, width: box.width * zoom, height: box.height * zoom };
}

/** A part of the pane in the canvas's own coordinates. */
export function onCanvas(part: Box, { x, y, zoom }: CanvasViewport): Box {
  return {
    x: (part.x - x) / zoom,
    y: (part.y - y) / zoom,
    width: part.width / zoom,
    height: part.height / zoom,
  };
}

/** A part of the pane. Without a place it begins in the pane's corner. */
type Room = Size & Partial<Point>;

export function centredOn(point: Point, zoom: number, { x = 0, y = 0, width, height }: Room): CanvasViewport {
  return { x: x + width / 2 - point.x * zoom, y: y + height / 2 - point.y * zoom, zoom };
}

export interface FitOptions {
  /** The room around the box, as a share of its size. */
  padding?: number;
  maxZoom?: number;
  /** What must stay free above the box, in pixels. The padding is a part of it. */
  head?: number;
}

export function fitted(
  box: Box,
  { x, y = 0, width, height }: Room,
  { padding = 0.2, maxZoom = 1, head = 0 }: FitOptions = {},
): CanvasViewport {
  const lacking = Math.max(0, head * (1 + padding) - (height * padding) / 2) / (1 + padding / 2);
  const room = { x, y: y + lacking, width, height: height - lacking };
  const zoom = Math.min(room.width / box.width, room.height / box.height) / (1 + padding);
  return centredOn(centreOf(box), clamp(zoom, zoomLimits.smallest, maxZoom), room);
}

/** The viewport at another zoom. The part of the canvas under the given point of the pane stays there. */
export function zoomedAt(viewport: CanvasViewport, point: Point, zoom: number): CanvasViewport {
  const factor = zoom / viewport.zoom;
  return { x: point.x - (point.x - viewport.x) * factor, y: point.y - (point.y - viewport.y) * factor, zoom };
}

export const revealMargin = 24;

/** How far a stretch must move to lie between two ends. The first end wins when not all can be seen. */
export function shiftInto(start: number, end: number, first: number, last: number): number {
  return start < first ? first - start : Math.max(first - start, Math.min(0, last - end));
}

/** The viewport moved just far enough to show the box in that room. */
export function revealing(box: Box, viewport: CanvasViewport, room: Box): CanvasViewport {
  const seen = onScreen(box, viewport);
  const shift = (side: 'x' | 'y', length: 'width' | 'height') =>
    shiftInto(
      seen[side],
      seen[side] + seen[length],
      room[side] + revealMargin,
      room[side] + room[length] - revealMargin,
    );
  return { x: viewport.x + shift('x', 'width'), y: viewport.y + shift('y', 'height'), zoom: viewport.zoom };
}

import type { Box } from '../geometry';
import type { Point, Size } from '../records';
import { createBoxSearch, overlaps } from './boxSearch';

/** The visible part of the canvas, in canvas coordinates. */
export interface VisibleArea extends Size {
  left: number;
  top: number;
}

export interface FreePlacementRequest {
  anchor: Box | null;
  block: Size;
  occupied: readonly Box[];
  /** The space kept between boxes. */
  gap?: number;
  anchorGap?: number;
  /** The margin kept inside the visible area. */
  padding?: number;
  viewport?: VisibleArea | null;
}

export interface Placement {
  position: Point;
  /** The place may be off screen: ask the canvas to show it. */
  reveal: boolean;
}

export const defaultGap = 24;
/** A node's name stands above it, down to half its size as large as ever. */
export const nameHeight = 24;
const defaultReach = 2000;
const columnSteps = 200;
const fieldSteps = 120;

/** Where a block may stand without leaving the visible area; empty when the area is too small for it. */
interface Range {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

function paddedRange({ left, top, width, height }: VisibleArea, block: Size, padding: number): Range {
  return {
    left: left + padding,
    right: left + width - padding - block.width,
    top: top + padding,
    bottom: top + height - padding - block.height,
  };
}

function startPoint(
  { anchor, block, occupied, gap = defaultGap, anchorGap = gap }: FreePlacementRequest,
  view: VisibleArea | null,
): Point {
  if (anchor) return { x: anchor.x + anchor.width + anchorGap, y: anchor.y };
  if (!view) return { x: 0, y: 0 };
  const middle = view.top + view.height / 2 - block.height / 2;
  // The middle moves as panels grow, and what is made one after another stands in one row all the same.
  const row = occupied.find(({ y }) => Math.abs(y - middle) <= gap);
  return { x: view.left + view.width / 2 - block.width / 2, y: row?.y ?? middle };
}

/** A box of one or more nodes with the names above it. */
export const withName = (box: Box): Box => ({
  ...box,
  y: box.y - nameHeight,
  height: box.height + nameHeight,
});

/**
 * A free place for a block: beside the anchor, else down the same column, else the best of a field of candidates.
 * Better is what lies near the start, right of the anchor, below rather than above, and on screen.
 */
export function findFreePlacement(request: FreePlacementRequest): Placement {
  const { position, reveal } = findPlace({
    ...request,
    anchor: request.anchor && withName(request.anchor),
    block: { width: request.block.width, height: request.block.height + nameHeight },
    occupied: request.occupied.map(withName),
  });
  return { position: { x: position.x, y: position.y + nameHeight }, reveal };
}

function findPlace(request: FreePlacementRequest): Placement {
  const { anchor, block, occupied, gap = defaultGap, padding = defaultGap } = request;
  const { viewport } = request;
  const view = viewport && viewport.width > 0 && viewport.height > 0 ? viewport : null;
  const viewBox = view && { x: view.left, y: view.top, width: view.width, height: view.height };
  const range = view && paddedRange(view, block, padding);
  const start = startPoint(request, view);

  const staysOnScreen = viewBox !== null && (!anchor || overlaps(anchor, viewBox));
  const isInside = ({ x, y }: Point) => {
    if (!viewBox || !range) return true;
    if (range.right < range.left || range.bottom < range.top) return overlaps({ ...block, x, y }, viewBox);
    return x >= range.left && x <= range.right && y >= range.top && y <= range.bottom;
  };

  const below = probeColumn(start, block, occupied, gap);
  if (below && (!staysOnScreen || isInside(below))) return { position: below, reveal: false };

  const scale = view ? Math.max(view.width, view.height) : defaultReach;
  const anchorEdge = anchor ? anchor.x + anchor.width : -Infinity;
  const scoreOf = (x: number, y: number) =>
    Math.sqrt((x - start.x) ** 2 + (y - start.y) ** 2) +
    0.25 * Math.abs(y - start.y) +
    (y < start.y ? gap : 0) +
    (x < anchorEdge ? scale : 0) +
    (staysOnScreen && !isInside({ x, y }) ? 10 * scale : 0);

  const findBlocking = createBoxSearch(occupied, gap);
  let best: Point | null = null;
  let bestScore = Infinity;
  const offer = (x: number, y: number) => {
    const score = scoreOf(x, y);
    if (score >= bestScore) return undefined;
    const blocking = findBlocking({ x, y, width: block.width, height: block.height });
    if (blocking) return blocking;
    best = { x, y };
    bestScore = score;
    return undefined;
  };
  offer(start.x, start.y);
  offerBesideBoxes(offer, occupied, start, block, gap);
  offerField(offer, start, gap, view ? Math.hypot(view.width, view.height) : defaultReach, range);

  const position = best ?? {
    x: Math.max(start.x, ...occupied.map(box => box.x + box.width + gap)),
    y: start.y,
  };
  return { position, reveal: staysOnScreen && !isInside(position) };
}

/** The first free place below the start, as long as only boxes of the same column are in the way. */
function probeColumn(start: Point, block: Size, boxes: readonly Box[], gap: number): Point | null {
  const near = boxes.filter(({ x, width }) => x < start.x + block.width + gap && start.x < x + width + gap);
  let { y } = start;
  for (let step = 0; step < columnSteps; step++) {
    const place = { ...block, x: start.x, y };
    const blocking = near.filter(box => overlaps(place, box, gap));
    if (blocking.length === 0) return { x: start.x, y };
    if (blocking.some(box => Math.abs(box.x - start.x) > gap)) return null;
    y = Math.max(...blocking.map(box => box.y + box.height)) + gap;
  }
  return null;
}

/** Takes the place if it is better than the best so far. Answers the box that is in the way. */
type Offer = (x: number, y: number) => Box | undefined;

function offerBesideBoxes(offer: Offer, boxes: readonly Box[], start: Point, block: Size, gap: number) {
  // Boxes that stand in rows and columns name the same places again and again.
  const inColumn = new Set<number>();
  const inRow = new Set<number>();
  const offerInColumn = (y: number) => {
    if (!inColumn.has(y)) offer(start.x, y);
    inColumn.add(y);
  };
  const offerInRow = (x: number) => {
    if (!inRow.has(x)) offer(x, start.y);
    inRow.add(x);
  };
  for (const { x, y, width, height } of boxes) {
    offerInColumn(y + height + gap);
    offerInColumn(y - block.height - gap);
    offerInRow(x + width + gap);
    offerInRow(x - block.width - gap);
    offer(x, y + height + gap);
  }
}

/** The steps of a grid line from `from` to `to` on which `start` lies. */
function gridLine(start: number, from: number, to: number): number[] {
  const step = Math.max(defaultGap, (to - from) / fieldSteps);
  const line: number[] = [];
  for (let at = start - Math.ceil((start - from) / step) * step; at <= to + 0.001; at += step) line.push(at);
  return line;
}

function clamp(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high);
}

function offerField(offer: Offer, start: Point, gap: number, reach: number, range: Range | null) {
  const { left, right, top, bottom } = range ?? {
    left: start.x,
    right: start.x,
    top: start.y,
    bottom: start.y,
  };
  const columns = gridLine(
    start.x,
    Math.min(start.x - reach, left, right),
    Math.max(start.x + reach, left, right),
  );
  const rows = gridLine(
    start.y,
    Math.min(start.y - reach, top, bottom),
    Math.max(start.y + reach, top, bottom),
  );
  for (const y of rows) {
    let blockedUntil = Number.NEGATIVE_INFINITY;
    for (const x of columns) {
      if (x < blockedUntil) continue;
      const blocking = offer(x, y);
      if (blocking) blockedUntil = blocking.x + blocking.width + gap;
    }
  }
  if (!range) return;
  for (const x of columns) {
    offer(clamp(x, left, right), top);
    offer(clamp(x, left, right), bottom);
  }
  for (const y of rows) {
    offer(left, clamp(y, top, bottom));
    offer(right, clamp(y, top, bottom));
  }
}

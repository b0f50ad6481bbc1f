import type { Box } from '../geometry';

/** About the size of a node with the space around it. */
const cellSize = 512;

/** A box over more cells than this is kept apart and always tested. */
const manyCells = 256;

export function overlaps(a: Box, b: Box, gap = 0): boolean {
  return (
    a.x < b.x + b.width + gap &&
    b.x < a.x + a.width + gap &&
    a.y < b.y + b.height + gap &&
    b.y < a.y + a.height + gap
  );
}

function cellsOf({ x, y, width, height }: Box) {
  return {
    left: Math.floor(x / cellSize),
    right: Math.floor((x + width) / cellSize),
    top: Math.floor(y / cellSize),
    bottom: Math.floor((y + height) / cellSize),
  };
}

export interface BoxIndex {
  /** Whether the box overlaps any other or lies closer to it than the gap. Exactly one gap away is free. */
  isBlocked(box: Box): boolean;
  blocking(box: Box): Box[];
}

/** Sorts boxes into cells of the canvas, so that a test looks only at what lies near. */
export function indexBoxes(boxes: readonly Box[], gap: number): BoxIndex {
  const cells = new Map<string, Box[]>();
  const large: Box[] = [];
  for (const box of boxes) {
    const { left, right, top, bottom } = cellsOf(box);
    if ((right - left + 1) * (bottom - top + 1) > manyCells) {
      large.push(box);
      continue;
    }
    for (let column = left; column <= right; column++) {
      for (let row = top; row <= bottom; row++) {
        const key = `${column},${row}`;
        const cell = cells.get(key);
        if (cell) cell.push(box);
        else cells.set(key, [box]);
      }
    }
  }

  function* near(box: Box): Generator<Box> {
    yield* large;
    const { left, right, top, bottom } = cellsOf({
      x: box.x - gap,
      y: box.y - gap,
      width: box.width + 2 * gap,
      height: box.height + 2 * gap,
    });
    for (let column = left; column <= right; column++) {
      for (let row = top; row <= bottom; row++) yield* cells.get(`${column},${row}`) ?? [];
    }
  }

  return {
    isBlocked(box) {
      for (const other of near(box)) if (overlaps(box, other, gap)) return true;
      return false;
    },
    blocking(box) {
      return [...new Set(near(box))].filter(other => overlaps(box, other, gap));
    },
  };
}

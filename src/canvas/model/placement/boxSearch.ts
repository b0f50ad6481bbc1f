import type { Box } from '../geometry';

/** About the size of a node with the space around it. */
const cellSize = 1024;

/** A box over more cells than this is kept apart and always tested. */
const manyCells = 256;

/** A small number for a cell. Cells that are millions of pixels apart may share one, which costs a few more tests. */
function cellKey(column: number, row: number): number {
  return ((column & 0x7fff) << 15) | (row & 0x7fff);
}

export function overlaps(a: Box, b: Box, gap = 0): boolean {
  return (
    a.x < b.x + b.width + gap &&
    b.x < a.x + a.width + gap &&
    a.y < b.y + b.height + gap &&
    b.y < a.y + a.height + gap
  );
}

function cellRange({ x, y, width, height }: Box, margin: number) {
  return {
    left: Math.floor((x - margin) / cellSize),
    right: Math.floor((x + width + margin) / cellSize),
    top: Math.floor((y - margin) / cellSize),
    bottom: Math.floor((y + height + margin) / cellSize),
  };
}

interface BoxIndex {
  cells: Map<number, Box[]>;
  large: Box[];
}

/** Apart from the loop over all boxes: a search is rare, and the engine compiles what is called often, not what loops long. */
function addBox({ cells, large }: BoxIndex, box: Box) {
  const { left, right, top, bottom } = cellRange(box, 0);
  if ((right - left + 1) * (bottom - top + 1) > manyCells) {
    large.push(box);
    return;
  }
  for (let column = left; column <= right; column++) {
    for (let row = top; row <= bottom; row++) {
      const key = cellKey(column, row);
      const cell = cells.get(key);
      if (cell) cell.push(box);
      else cells.set(key, [box]);
    }
  }
}

/** The first of the boxes that overlaps the given one or comes closer to it than the gap. */
function findOverlapping(box: Box, boxes: readonly Box[] | undefined, gap: number): Box | undefined {
  if (!boxes) return undefined;
  for (let index = 0; index < boxes.length; index++) {
    const other = boxes[index] as Box;
    if (overlaps(box, other, gap)) return other;
  }
  return undefined;
}

/** Finds a box that another overlaps or comes closer to than the gap. Exactly one gap away is free. */
export function createBoxSearch(boxes: readonly Box[], gap: number): (box: Box) => Box | undefined {
  const index: BoxIndex = { cells: new Map(), large: [] };
  for (const box of boxes) addBox(index, box);
  // The search runs for thousands of candidates, hence plain loops that create no objects.
  return function findBlocking(box) {
    let blocking = findOverlapping(box, index.large, gap);
    const { left, right, top, bottom } = cellRange(box, gap);
    for (let column = left; column <= right && !blocking; column++) {
      for (let row = top; row <= bottom && !blocking; row++) {
        blocking = findOverlapping(box, index.cells.get(cellKey(column, row)), gap);
      }
    }
    return blocking;
  };
}

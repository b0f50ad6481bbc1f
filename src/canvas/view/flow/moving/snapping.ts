import type { Box } from '@/canvas/model/geometry';
import type { Point } from '@/canvas/model/records';

/** An "x" guide is a vertical line. */
export interface AlignmentGuide {
  axis: 'x' | 'y';
  position: number;
}

/** Shifts that differ by less count as the same. */
const tolerance = 0.01;

function linesOf(box: Box, axis: 'x' | 'y'): number[] {
  const length = axis === 'x' ? box.width : box.height;
  return [box[axis], box[axis] + length / 2, box[axis] + length];
}

/** The smallest shift that lays an edge or the middle of a box on one of the others', and the lines that then meet. */
export function computeSnapAxis(moving: Box, candidates: readonly Box[], threshold: number, axis: 'x' | 'y') {
  const ownLines = linesOf(moving, axis);
  const pairs: { delta: number; position: number }[] = [];
  let best: number | undefined;
  for (const candidate of candidates) {
    for (const position of linesOf(candidate, axis)) {
      for (const line of ownLines) {
        const delta = position - line;
        if (Math.abs(delta) > threshold) continue;
        pairs.push({ delta, position });
        if (best === undefined || Math.abs(delta) < Math.abs(best) - tolerance) best = delta;
      }
    }
  }
  const delta = best ?? 0;
  const met = pairs.filter(pair => Math.abs(pair.delta - delta) <= tolerance).map(({ position }) => position);
  return { delta, positions: [...new Set(met)].sort((a, b) => a - b) };
}

export function applySnapGuides(
  moving: Box,
  candidates: readonly Box[],
  threshold: number,
): { shift: Point; guides: AlignmentGuide[] } {
  const x = computeSnapAxis(moving, candidates, threshold, 'x');
  const y = computeSnapAxis(moving, candidates, threshold, 'y');
  return {
    shift: { x: x.delta, y: y.delta },
    guides: [
      ...x.positions.map(position => ({ axis: 'x' as const, position })),
      ...y.positions.map(position => ({ axis: 'y' as const, position })),
    ],
  };
}

/** Half the distance of the canvas's dots. */
const gridStep = 20;

/** Lays a box's corner on the grid. Guides show only for lines that meet there by themselves. */
export function applyGridSnap(moving: Box, candidates: readonly Box[]): ReturnType<typeof applySnapGuides> {
  const onGrid = (value: number) => Math.round(value / gridStep) * gridStep;
  const placed = { ...moving, x: onGrid(moving.x), y: onGrid(moving.y) };
  return {
    shift: { x: placed.x - moving.x, y: placed.y - moving.y },
    guides: applySnapGuides(placed, candidates, tolerance).guides,
  };
}

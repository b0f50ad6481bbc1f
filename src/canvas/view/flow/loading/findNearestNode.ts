import { centreOf, squaredDistance } from '@/canvas/model/boxes';
import type { Box } from '@/canvas/model/geometry';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { Point } from '@/canvas/model/records';

/** Whether any node is in view; when none is, the centre of the nearest. */
export function findNearestNode(placed: readonly { box: Box }[], view: Box) {
  const centre = centreOf(view);
  let nearestCenter: Point | null = null;
  for (const { box } of placed) {
    if (overlaps(box, view)) return { hasVisible: true, nearestCenter: null };
    const other = centreOf(box);
    if (!nearestCenter || squaredDistance(other, centre) < squaredDistance(nearestCenter, centre))
      nearestCenter = other;
  }
  return { hasVisible: false, nearestCenter };
}

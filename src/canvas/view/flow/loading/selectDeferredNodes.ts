import { centreOf, grown, squaredDistance } from '@/canvas/model/boxes';
import type { Box } from '@/canvas/model/geometry';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { Placed } from '../projection/layout';

const mountedAtOnce = 16;
const fewestWorthWaiting = 8;

/**
 * The nodes around the opening view that may wait until the first are drawn: nearest first, a group before its members.
 * Nodes farther away needn't wait, since they aren't mounted anyway. Null when too few would.
 */
export function selectDeferredNodes(placed: readonly Placed[], view: Box): string[] | null {
  const area = grown(view, 0.075);
  const centre = centreOf(view);
  const distance = ({ box }: Placed) => squaredDistance(centreOf(box), centre);
  const nearestFirst = placed
    .filter(({ box }) => overlaps(box, area))
    .sort((a, b) => distance(a) - distance(b));

  const order = new Set<string>();
  let immediate = 0;
  for (const { id, ancestorIds } of nearestFirst) {
    for (const member of [...ancestorIds.toReversed(), id]) order.add(member);
    if (immediate < mountedAtOnce) immediate = order.size;
  }
  const deferred = [...order].slice(immediate);
  return deferred.length < fewestWorthWaiting ? null : deferred;
}

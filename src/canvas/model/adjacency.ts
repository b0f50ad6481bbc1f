import type { CanvasConnection } from './records';

/** "upstream" leads to the nodes that feed a node, "downstream" to those that it feeds. */
export type WalkDirection = 'upstream' | 'downstream' | 'related';

type Neighbours = ReadonlyMap<string, readonly string[]>;

const adjacencies = new WeakMap<readonly CanvasConnection[], Partial<Record<WalkDirection, Neighbours>>>();

/** The neighbours of every node. Lists are never changed in place, so each is read once for each direction. */
export function buildAdjacency(
  connections: readonly CanvasConnection[],
  direction: WalkDirection,
): Neighbours {
  const known = adjacencies.get(connections) ?? {};
  adjacencies.set(connections, known);
  known[direction] ??= findNeighbours(connections, direction);
  return known[direction];
}

function findNeighbours(connections: readonly CanvasConnection[], direction: WalkDirection): Neighbours {
  const neighbours = new Map<string, string[]>();
  const add = (from: string, to: string) => {
    const list = neighbours.get(from);
    if (list) list.push(to);
    else neighbours.set(from, [to]);
  };
  for (const { source, target } of connections) {
    if (source === target) continue;
    if (direction !== 'upstream') add(source, target);
    if (direction !== 'downstream') add(target, source);
  }
  return neighbours;
}

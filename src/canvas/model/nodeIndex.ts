import type { CanvasNode } from './records';

const indexes = new WeakMap<readonly CanvasNode[], Map<string, CanvasNode>>();

/** The nodes of a list by id. Lists are never changed in place, so each is indexed once, whoever asks. */
export function nodesById(nodes: readonly CanvasNode[]): ReadonlyMap<string, CanvasNode> {
  let index = indexes.get(nodes);
  if (!index) {
    index = new Map();
    for (const node of nodes) index.set(node.id, node);
    indexes.set(nodes, index);
  }
  return index;
}

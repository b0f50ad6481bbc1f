import { mapList } from '../lists';
import { isEqual } from '../plainValues';
import type { CanvasNode } from '../records';
import type { HistoryEntry, NodePlace } from './entries';
import { restoreNode, storeNode } from './storedNodes';

interface Move {
  before: CanvasNode;
  after: CanvasNode;
}

const stoodThere = (version: CanvasNode | NodePlace, { before }: Move) =>
  (version.parentId ?? null) === (before.parentId ?? null) && isEqual(version.position, before.position);

/** Whether a version had the size from which the node has grown. The result of another run has a shape of its own. */
const hadItsSize = (version: CanvasNode, { before }: Move) =>
  version.data.loadingStartedAt === before.data.loadingStartedAt &&
  version.width === before.width &&
  version.height === before.height &&
  isEqual(version.style, before.style);

function follow(stored: CanvasNode, move: Move): CanvasNode {
  const version = restoreNode(stored);
  const { position, width, height, style, measured } = move.after;
  const next = {
    ...version,
    ...(stoodThere(version, move) && { position }),
    ...(hadItsSize(version, move) && { width, height, style, measured }),
  };
  return isEqual(next, version) ? stored : storeNode(next);
}

/**
 * Nodes have moved or grown by themselves: a result came in another shape, and its neighbours made way. Answers an entry
 * as it would be had they always stood like that, so that undoing a step of the hand leaves them there.
 */
export function ownMovesBetween(before: readonly CanvasNode[], after: readonly CanvasNode[]) {
  const earlier = new Map(before.map(node => [node.id, node]));
  const moves = new Map<string, Move>();
  for (const node of after) {
    const was = earlier.get(node.id);
    if (was && was !== node) moves.set(node.id, { before: was, after: node });
  }
  /** Entries share the versions of a node that didn't change. */
  const followed = new Map<CanvasNode, CanvasNode>();
  function followNode(stored: CanvasNode): CanvasNode {
    const move = moves.get(stored.id);
    if (!move) return stored;
    const next = followed.get(stored) ?? follow(stored, move);
    followed.set(stored, next);
    return next;
  }
  function followPlace(place: NodePlace): NodePlace {
    const move = moves.get(place.id);
    return move && stoodThere(place, move) ? { ...place, position: move.after.position } : place;
  }

  return function withOwnMoves(entry: HistoryEntry): HistoryEntry {
    switch (entry.kind) {
      case 'positions':
        return { ...entry, nodes: mapList(entry.nodes, followPlace) };
      case 'full':
        return { ...entry, nodes: mapList(entry.nodes, followNode) };
      case 'node-mutation':
        return {
          ...entry,
          beforeNodes: mapList(entry.beforeNodes, followNode),
          afterNodes: mapList(entry.afterNodes, followNode),
        };
    }
  };
}

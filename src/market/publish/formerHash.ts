/*
 * Gathers a node, what it refers to and what is wired straight into it from the live canvas, and
 * passes them to computeContentHash in the shape of a chain.
 */
import { type CanvasConnection, type CanvasNode, isContent } from '@/canvas/model/records';
import { distinctIds } from '@/generation/prompt/templateIds';
import { type ChainNodeData, maxChainNodes } from '../chain/records';
import { computeContentHash } from './submission';

/** By which the plaza knows what earlier versions handed in: they took the nodes' fields as they stand. */
export function computeFormerHash(
  rootNodeId: string,
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
): Promise<string> {
  const dataOf = (node?: CanvasNode) => (node && isContent(node) ? node.data : {});
  const byId = new Map(nodes.map(node => [node.id, node]));
  const { refNodeIds = [], references = [] } = dataOf(byId.get(rootNodeId));
  // The root goes first so that the cut at maxChainNodes can't drop it. Ids without a node on the
  // canvas vanish in the flatMap.
  const taken = distinctIds(
    [rootNodeId],
    refNodeIds,
    references.map(({ nodeId }) => nodeId),
    connections.flatMap(({ source, target }) => (target === rootNodeId ? source : [])),
  )
    .flatMap(id => byId.get(id) ?? [])
    .slice(0, maxChainNodes);
  const ids = new Set(taken.map(({ id }) => id));
  return computeContentHash({
    version: 1,
    nodes: taken.map(node => {
      const data = dataOf(node);
      // Empty entries would count in the hash: with this filter ['1', ''] gives the same result as
      // ['1'].
      const refImages = data.refImages?.filter(Boolean);
      return { type: node.type, mode: data.mode, data: { ...data, refImages } as ChainNodeData };
    }),
    connections: connections.filter(({ source, target }) => ids.has(source) && ids.has(target)),
  });
}

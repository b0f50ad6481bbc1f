import { isHiddenOutsideFold, normalizeFoldState } from '../folds/foldLinks';
import { getNodeAbsolutePosition } from '../geometry';
import { nodesById } from '../nodeIndex';
import type { NodeOriginality } from '../originality/records';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '../records';
import { copyConnections, copyFoldMarks, copyNodeData, placeCopy } from './copyNode';
import type { CopiedNodes } from './copyRelatedSubgraph';

/**
 * Makes nodes of the clipboard, or of a stored copy, ready for this project. `origin` is the list that they were copied
 * from: there stand the groups that didn't come along.
 */
export function remapPastedNodes(
  pasted: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
  origin: readonly CanvasNode[],
  makeNodeId: () => string,
  makeConnectionId: () => string,
  { isSameProject = false } = {},
): CopiedNodes {
  const idMap = new Map(pasted.map(({ id }) => [id, makeNodeId()]));
  const byId = nodesById(pasted);

  const nodes = pasted.map(node => {
    const originality = node.data.originality as NodeOriginality | undefined;
    const changes = {
      ...copyFoldMarks(node.data as CanvasNodeData, { x: 0, y: 0 }, idMap),
      ...(!isSameProject && { originality: originality && { ...originality, channel: 'cross-project' } }),
    };
    const data = copyNodeData(node, idMap, id => byId.get(id)?.data as CanvasNodeData | undefined, changes);
    const copied = {
      ...node,
      id: idMap.get(node.id) as string,
      selected: false,
      hidden: isHiddenOutsideFold(node),
      data,
    } as CanvasNode;
    return placeCopy(copied, idMap, getNodeAbsolutePosition(node, origin));
  });

  const inner = connections.filter(({ source, target }) => idMap.has(source) && idMap.has(target));
  return {
    nodes: normalizeFoldState(nodes),
    connections: copyConnections(inner, idMap, makeConnectionId),
    idMap,
  };
}

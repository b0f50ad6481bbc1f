import { isHiddenOutsideFold, normalizeFoldState } from '../folds/foldLinks';
import { getNodeAbsolutePosition } from '../geometry';
import { withoutUndefined } from '../nodeData';
import { nodesById } from '../nodeIndex';
import { originalityElsewhere } from '../originality/nodeOriginality';
import type { NodeOriginality } from '../originality/records';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '../records';
import {
  copyConnections,
  copyFoldMarks,
  copyNodeData,
  markCopiedAlone,
  placeCopy,
  withDeleted,
} from './copyNode';
import type { CopiedNodes } from './copyRelatedSubgraph';
import { remapNodeReferences } from './remapReferences';

interface PasteOptions {
  isSameProject?: boolean;
  /**
   * The nodes leave their project for good. So they also take along what copies start without, such as a run under way.
   */
  isMove?: boolean;
}

/**
 * Makes nodes of the clipboard, or of a stored copy, ready for this project. `origin` is the list that they were copied
 * from, with its `connections`: there stand the groups and the sources that didn't come along.
 */
export function remapPastedNodes(
  pasted: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
  origin: readonly CanvasNode[],
  makeNodeId: (originalId: string) => string,
  makeConnectionId: () => string,
  { isSameProject = false, isMove = false }: PasteOptions = {},
): CopiedNodes {
  const idMap = new Map(pasted.map(({ id }) => [id, makeNodeId(id)]));
  const byId = nodesById(pasted);
  // A toolbox doesn't know what lay outside its group, and has marked who lost all of it.
  const isWhole = origin !== pasted;

  const nodes = markCopiedAlone(pasted, origin, connections).map(node => {
    const originality = node.data.originality as NodeOriginality | undefined;
    const changes = {
      ...copyFoldMarks(node.data as CanvasNodeData, { x: 0, y: 0 }, idMap),
      ...(!isSameProject && { originality: originality && originalityElsewhere(originality) }),
    };
    const lookup = (id: string) => byId.get(id)?.data as CanvasNodeData | undefined;
    const ids = isWhole ? withDeleted(idMap, node, origin) : idMap;
    const data = isMove
      ? withoutUndefined({ ...remapNodeReferences(node.data as CanvasNodeData, ids, lookup), ...changes })
      : copyNodeData(node, ids, lookup, changes);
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

import { groupBy } from '@/common/groupBy';
import { buildAdjacency } from '../adjacency';
import { isFoldMember } from '../folds/foldLinks';
import { expandFoldMembers } from '../folds/foldMembers';
import { getNodeAbsolutePosition, shifted } from '../geometry';
import { membersOf } from '../members';
import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode, CanvasNodeData, Point } from '../records';
import { copyConnections, copyFoldMarks, copyNodeData, placeCopy, withDeleted } from './copyNode';
import type { IdMap } from './remapReferences';

/** How far a copy reaches to the nodes that feed the copied one. */
export type CopyScope = 'self' | 'direct' | 'related';

export interface CopyOptions {
  offset?: Point;
  scope?: CopyScope;
  keepFoldStacks?: boolean;
  /** Copies stay connected to the inputs that weren't copied. */
  keepExternalInputs?: boolean;
  rootLabel?: string;
}

export interface CopiedNodes {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  /** Old id → new id. */
  idMap: IdMap;
}

const depths: Record<CopyScope, number> = { self: 0, direct: 1, related: Number.POSITIVE_INFINITY };

/** The roots, what feeds them within the scope, and the members of every group among them. */
function selectRelated(
  rootIds: readonly string[],
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
  maxDepth: number,
): Set<string> {
  const byId = nodesById(nodes);
  const inputs = buildAdjacency(connections, 'upstream');
  const children = groupBy(nodes, ({ parentId }) => parentId);
  const depthOf = new Map<string, number>();
  const reached: string[] = [];
  const reach = (id: string, depth: number) => {
    if (depth > maxDepth || !byId.has(id) || depth >= (depthOf.get(id) ?? Number.POSITIVE_INFINITY)) return;
    depthOf.set(id, depth);
    reached.push(id);
  };
  for (const id of rootIds) reach(id, 0);
  for (const id of reached) {
    const depth = depthOf.get(id) as number;
    for (const child of children.get(id) ?? []) reach(child.id, depth);
    for (const source of inputs.get(id) ?? []) reach(source, depth + 1);
  }
  return new Set(depthOf.keys());
}

/** Duplicates nodes, with as much of what feeds them as asked for. Null when none of them exists. */
export function copyRelatedSubgraph(
  rootIds: readonly string[],
  nodes: CanvasNode[],
  connections: readonly CanvasConnection[],
  makeNodeId: () => string,
  makeConnectionId: () => string,
  options: CopyOptions = {},
): CopiedNodes | null {
  const {
    offset = { x: 50, y: 50 },
    scope = 'related',
    keepFoldStacks,
    keepExternalInputs,
    rootLabel,
  } = options;
  const selected = selectRelated(rootIds, nodes, connections, depths[scope]);
  const byId = nodesById(nodes);
  if (keepFoldStacks)
    for (const hostId of [...selected])
      for (const id of expandFoldMembers(byId.get(hostId), byId)) selected.add(id);
  const originals = nodes.filter(({ id }) => selected.has(id));
  if (originals.length === 0) return null;

  const idMap = new Map(originals.map(({ id }) => [id, makeNodeId()]));
  const isKept = (sourceId: string) => idMap.has(sourceId) || (keepExternalInputs && byId.has(sourceId));
  // The inputs keep their order: the first frame of a film must not become its last one.
  const inputs = connections.filter(({ source, target }) => idMap.has(target) && isKept(source));
  const externalInputs = inputs.filter(({ source }) => !idMap.has(source));
  const externalSources = buildAdjacency(externalInputs, 'upstream');

  function copy(node: CanvasNode): CanvasNode {
    const kept = externalSources
      .get(node.id)
      ?.flatMap(sourceId => membersOf(byId.get(sourceId), nodes))
      .map(({ id }) => [id, id] as const);
    const data = copyNodeData(
      node,
      withDeleted(kept ? new Map([...idMap, ...kept]) : idMap, node, nodes),
      id => byId.get(id)?.data as CanvasNodeData | undefined,
      {
        ...(keepFoldStacks && copyFoldMarks(node.data as CanvasNodeData, offset, idMap)),
        duplicateOf: node.id,
        ...(rootIds.includes(node.id) && rootLabel !== undefined && { label: rootLabel }),
      },
    );
    const isFolded = Boolean(data.foldedInto || data.foldGroupOf);
    const hidden = Boolean(node.hidden) && (isFolded || !isFoldMember(node));
    const copied = {
      ...node,
      id: idMap.get(node.id) as string,
      hidden,
      selected: !hidden,
      sourcePosition: node.sourcePosition ?? 'right',
      targetPosition: node.targetPosition ?? 'left',
      ...(node.width === undefined && node.style?.width === undefined && { width: 300 }),
      ...(node.height === undefined && node.style?.height === undefined && { height: 300 }),
      data,
    } as CanvasNode;
    return placeCopy(copied, idMap, shifted(getNodeAbsolutePosition(node, nodes), offset));
  }

  return {
    nodes: originals.map(copy),
    connections: copyConnections(inputs, idMap, makeConnectionId).map(connection => ({
      ...connection,
      selected: false,
    })),
    idMap,
  };
}

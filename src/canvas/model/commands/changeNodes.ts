import { filterList, mapList } from '../lists';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { withoutRerun } from '../previousResult';
import { isCanvasReadonly } from '../readonlyState';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '../records';
import { clearedErrorFields } from '../runFields';

/**
 * Makes the given lists the canvas's, as one undo step that holds only what differs. Connections with an end that is gone
 * go too. False when nothing differs, or the canvas is read-only.
 */
export function changeNodes(
  nodes: CanvasNode[],
  lines: CanvasConnection[] = openDocument.connections,
): boolean {
  const { nodes: before, connections } = openDocument;
  if ((nodes === before && lines === connections) || isCanvasReadonly()) return false;
  const [was, is] = [nodesById(before), nodesById(nodes)];
  const left = filterList(lines, ({ source, target }) => is.has(source) && is.has(target));
  const [hadLines, hasLines] = [new Set(connections), new Set(left)];
  undoRouter.recordCanvasNodeMutationHistory({
    beforeNodes: before.filter(node => is.get(node.id) !== node),
    afterNodes: nodes.filter(node => was.get(node.id) !== node),
    beforeConnections: connections.filter(line => !hasLines.has(line)),
    afterConnections: left.filter(line => !hadLines.has(line)),
  });
  openDocument.change({
    nodes,
    connections: left,
    selectedNodeIds: ids => filterList(ids, id => Boolean(is.get(id)?.selected)),
  });
  return true;
}

const restingData = (data: CanvasNodeData) =>
  withoutRerun(data) ?? { ...clearedErrorFields, status: 'idle' as const, progress: undefined };

/** Lets failed nodes rest again, unless what they have paid for can still be fetched. False when there are none. */
export function clearAllNodeErrors(): boolean {
  const hasFailed = ({ data }: CanvasNode) => data.status === 'error' && !data.timeoutReconnectable;
  return changeNodes(
    mapList(openDocument.nodes, node =>
      hasFailed(node) ? withData(node, restingData(node.data as CanvasNodeData)) : node,
    ),
  );
}

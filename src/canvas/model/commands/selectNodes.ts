import { createLog } from '@/common/log';
import { isUsableText } from '@/common/texts';
import { onWindowEvents } from '@/common/windowEvents';
import { keepList, mapList } from '../lists';
import { withData } from '../nodeData';
import { openDocument } from '../openDocument';
import { selectExactly } from '../selection';
import { isUnasked } from './unasked';

const log = createLog('canvas');

/**
 * Nodes that stay selected keep their places, and new ones follow: the console numbers its references by this order.
 */
function orderSelection(previous: readonly string[], ids: readonly string[]): string[] {
  const wanted = new Set(ids);
  return [...new Set([...previous.filter(id => wanted.has(id)), ...wanted])];
}

/** Selects these nodes and nothing else. With `exactOrder` they count as selected in the given order. */
export function selectNodes(ids: readonly string[], { exactOrder = false } = {}): void {
  if (isUnasked()) return;
  const present = ids.filter(id => openDocument.node(id));
  openDocument.change({
    nodes: nodes => selectExactly(nodes, present),
    connections: connections => selectExactly(connections, []),
    selectedNodeIds: previous => keepList(previous, orderSelection(exactOrder ? [] : previous, present)),
  });
}

export function clearSelection(): void {
  selectNodes([]);
}

export function deselectNode(nodeId: string): void {
  selectNodes(openDocument.selectedNodeIds.filter(id => id !== nodeId));
}

/** Selects a node whose menu opens. A selection that the node belongs to stays as it is. */
export function selectIfNeeded(nodeId: string): void {
  if (!openDocument.selectedNodeIds.includes(nodeId)) selectNodes([nodeId]);
}

/** Selects one connection, or none. The selected nodes stay selected. */
export function selectConnection(id: string | null): void {
  openDocument.setConnections(connections => selectExactly(connections, id ? [id] : []));
}

export function selectedConnectionId(): string | null {
  return openDocument.connections.find(connection => connection.selected)?.id ?? null;
}

function showImages(indexes: ReadonlyMap<string, number | undefined>) {
  openDocument.setNodes(nodes =>
    mapList(nodes, node => {
      const selectedImageIndex = indexes.get(node.id);
      const isOther =
        Number.isFinite(selectedImageIndex) && selectedImageIndex !== node.data.selectedImageIndex;
      return isOther ? withData(node, { selectedImageIndex }) : node;
    }),
  );
}

/** Lets other parts of the studio choose what is selected. Answers how to stop. */
export function startSelectionRequests(): () => void {
  return onWindowEvents({
    orvex_select_nodes({ nodeIds = [], nodeSelections = [], exactOrder }) {
      const named = nodeIds.filter(isUsableText);
      const requested =
        named.length > 0 ? named : nodeSelections.map(({ nodeId }) => nodeId).filter(isUsableText);
      if (requested.length === 0) return;
      if (!requested.some(id => openDocument.node(id))) {
        return log.warn('外部选中请求里的节点都不在画布上', requested);
      }
      showImages(new Map(nodeSelections.map(entry => [entry.nodeId, entry.selectedImageIndex])));
      selectNodes(requested, { exactOrder });
    },
  });
}

import { createListeners } from '@/common/listeners';
import { nodesById } from './nodeIndex';
import type { OriginalityLedger } from './originality/records';
import type { CanvasConnection, CanvasNode, CanvasViewport } from './records';

export interface DocumentContent {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  /** The selected nodes, in the order in which the user selected them. */
  selectedNodeIds: string[];
  viewport: CanvasViewport;
  /** Where the project's media came from; none before the first medium. */
  originality: OriginalityLedger | null;
}

/** A new value, or a function that makes it from the current one. */
export type Change<Value> = Value | ((current: Value) => Value);

type DocumentChanges = { [Part in keyof DocumentContent]?: Change<DocumentContent[Part]> };

/** The parts of a document that can be listened to. `nodeIds` changes only when nodes come, go or change places. */
export type DocumentPart = keyof DocumentContent | 'nodeIds';

export const emptyContent: DocumentContent = {
  nodes: [],
  connections: [],
  selectedNodeIds: [],
  viewport: { x: 0, y: 0, zoom: 1 },
  originality: null,
};

/**
 * An open document, outside React. Reading gives the current lists; they are never changed in place, so a reader may
 * keep them as a snapshot.
 */
export function createDocumentStore(start: Partial<DocumentContent> = {}) {
  let content: DocumentContent = { ...emptyContent, ...start };
  let nodeIds = content.nodes.map(node => node.id);
  const partListeners: Record<DocumentPart, ReturnType<typeof createListeners>> = {
    nodes: createListeners(),
    nodeIds: createListeners(),
    connections: createListeners(),
    selectedNodeIds: createListeners(),
    viewport: createListeners(),
    originality: createListeners(),
  };
  const nodeListeners = new Map<string, ReturnType<typeof createListeners>>();

  function announceNodes(previous: CanvasNode[], current: CanvasNode[]) {
    for (const [id, listeners] of nodeListeners) {
      if (nodesById(previous).get(id) !== nodesById(current).get(id)) listeners.call();
    }
    partListeners.nodes.call();
  }

  /** Changes several parts together: nobody sees nodes without their connections. */
  function change(changes: DocumentChanges) {
    const previous = content;
    const next: DocumentContent = {
      nodes: resolveChange(previous.nodes, changes.nodes),
      connections: resolveChange(previous.connections, changes.connections),
      selectedNodeIds: resolveChange(previous.selectedNodeIds, changes.selectedNodeIds),
      viewport: resolveChange(previous.viewport, changes.viewport),
      originality: resolveChange(previous.originality, changes.originality),
    };
    content = next;

    const hasOtherIds =
      next.nodes !== previous.nodes &&
      (next.nodes.length !== nodeIds.length || next.nodes.some((node, index) => node.id !== nodeIds[index]));
    if (hasOtherIds) nodeIds = next.nodes.map(node => node.id);

    if (next.nodes !== previous.nodes) announceNodes(previous.nodes, next.nodes);
    if (hasOtherIds) partListeners.nodeIds.call();
    for (const part of ['connections', 'selectedNodeIds', 'viewport', 'originality'] as const) {
      if (next[part] !== previous[part]) partListeners[part].call();
    }
  }

  return {
    get nodes() {
      return content.nodes;
    },
    get connections() {
      return content.connections;
    },
    get selectedNodeIds() {
      return content.selectedNodeIds;
    },
    get viewport() {
      return content.viewport;
    },
    get originality() {
      return content.originality;
    },
    get nodeIds() {
      return nodeIds;
    },
    node: (id: string) => nodesById(content.nodes).get(id),
    setNodes: (nodes: Change<CanvasNode[]>) => change({ nodes }),
    setConnections: (connections: Change<CanvasConnection[]>) => change({ connections }),
    setSelectedNodeIds: (selectedNodeIds: Change<string[]>) => change({ selectedNodeIds }),
    setViewport: (viewport: Change<CanvasViewport>) => change({ viewport }),
    setOriginality: (originality: Change<OriginalityLedger | null>) => change({ originality }),
    change,
    /** Both subscriptions answer how to stop listening. Setting a value that is there already wakes no listener. */
    subscribe: (part: DocumentPart, listener: () => void) => partListeners[part].add(listener),
    /** Wakes the listener when this node changes, comes or goes, and for no other node. */
    subscribeNode(id: string, listener: () => void) {
      const listeners = nodeListeners.get(id) ?? createListeners();
      nodeListeners.set(id, listeners);
      const remove = listeners.add(listener);
      return () => {
        remove();
        if (listeners.isEmpty() && nodeListeners.get(id) === listeners) nodeListeners.delete(id);
      };
    },
  };
}

export type DocumentStore = ReturnType<typeof createDocumentStore>;

function resolveChange<Value extends object | null>(
  current: Value,
  change: Change<Value> | undefined,
): Value {
  if (change === undefined) return current;
  return typeof change === 'function' ? change(current) : change;
}

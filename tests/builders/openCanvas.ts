import { buildConnection, canConnect } from '@/canvas/model/connections';
import { expandWithGroupMembers, placePastedNodes } from '@/canvas/model/copies/clipboard';
import { type CopyOptions, copyRelatedSubgraph } from '@/canvas/model/copies/copyRelatedSubgraph';
import { nameCopies } from '@/canvas/model/copies/nameCopies';
import { remapPastedNodes } from '@/canvas/model/copies/remapPastedNodes';
import { createDocumentStore } from '@/canvas/model/documentStore';
import { normalizeFoldState } from '@/canvas/model/folds/foldLinks';
import { mergeFoldStacks } from '@/canvas/model/folds/multiStack';
import { unfoldStack } from '@/canvas/model/folds/unfold';
import {
  calculateNodesBounds,
  getNodeAbsolutePosition,
  normalizeParentNodeOrder,
  placeAtAbsolutePosition,
} from '@/canvas/model/geometry';
import { createCanvasHistory } from '@/canvas/model/history/canvasHistory';
import { withData } from '@/canvas/model/nodeData';
import { createNodeUpdater } from '@/canvas/model/nodeUpdates';
import { placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasConnection, CanvasNode, CanvasNodeData, Point } from '@/canvas/model/records';
import { group, node } from './canvas';

type Lists = { nodes: CanvasNode[]; connections: CanvasConnection[] };

/** What only the first list holds, and what only the second. Most of both stands at the same places. */
function differences<Item>(before: Item[], after: Item[]): [Item[], Item[]] {
  if (before === after) return [[], []];
  const gone = new Set(before.filter((item, at) => item !== after[at]));
  const come = after.filter((item, at) => item !== before[at] && !gone.delete(item));
  return [[...gone], come];
}

/**
 * A canvas that a case works on as a user does. Every command is one step of the history, recorded in the way in which
 * the canvas records that command.
 *
 *     const canvas = openCanvas([node('a'), node('b')]);
 *     canvas.connect('a', 'b');
 *     canvas.undo();
 */
export function openCanvas(nodes: CanvasNode[] = [], connections: CanvasConnection[] = []) {
  const document = createDocumentStore({ nodes, connections });
  const history = createCanvasHistory({ document });
  let made = 0;
  const newId = (kind: string) => `${kind}-${++made}`;

  const find = (id: string) => {
    const found = document.node(id);
    if (!found) throw new Error(`no node "${id}" on the canvas`);
    return found;
  };

  /** Records the nodes and connections that differ between now and then, and goes there. */
  function mutate({ nodes = document.nodes, connections = document.connections }: Partial<Lists>) {
    const [beforeNodes, afterNodes] = differences(document.nodes, nodes);
    const [beforeConnections, afterConnections] = differences(document.connections, connections);
    history.recordNodeMutationHistory({ beforeNodes, afterNodes, beforeConnections, afterConnections });
    document.change({ nodes, connections });
  }

  function add(copies: Lists) {
    mutate({
      nodes: [...document.nodes, ...copies.nodes],
      connections: [...document.connections, ...copies.connections],
    });
  }

  return {
    document,
    history,
    find,
    undo: history.handleUndo,
    redo: history.handleRedo,
    positionOf: (id: string) => getNodeAbsolutePosition(find(id), document.nodes),
    visibleIds: () => document.nodes.filter(({ hidden }) => !hidden).map(({ id }) => id),

    /** Makes a node in a free place beside another. */
    place(data: CanvasNodeData = {}, anchorId?: string): string {
      const block = { width: 300, height: 300 };
      const { x, y } = placeNearAnchor({ nodes: document.nodes, anchorId, block }).position;
      const created = node(newId('new'), data, { at: [x, y] });
      add({ nodes: [created], connections: [] });
      return created.id;
    },
    connect(source: string, target: string) {
      if (!canConnect(source, target, document.nodes, document.connections)) return;
      mutate({ connections: [...document.connections, buildConnection(source, target, ++made)] });
    },
    disconnect(id: string) {
      mutate({ connections: document.connections.filter(connection => connection.id !== id) });
    },
    /** What comes by itself: a run's task, its result, a stored file. */
    receive: createNodeUpdater({ document, isReadonly: () => false, recordMissedWrite() {} }),
    edit(id: string, patch: Partial<CanvasNodeData>) {
      history.recordHistory();
      document.setNodes(nodes => nodes.map(item => (item.id === id ? withData(item, patch) : item)));
    },
    moveBy(ids: string[], { x, y }: Point) {
      const moved = new Set(ids);
      history.recordPositionHistory();
      document.setNodes(nodes =>
        nodes.map(item => {
          const position = { x: item.position.x + x, y: item.position.y + y };
          return moved.has(item.id) ? { ...item, position } : item;
        }),
      );
    },

    group(ids: string[]): string {
      const { nodes } = document;
      const absolute = ids.map(id => ({ ...find(id), position: getNodeAbsolutePosition(find(id), nodes) }));
      const { x, y, width, height } = calculateNodesBounds(absolute);
      const frame = group(newId('group'), { at: [x - 50, y - 100], style: { width, height } });
      const framed = [frame, ...nodes];
      const moved = framed.map(item => {
        const member = absolute.find(({ id }) => id === item.id);
        return member ? placeAtAbsolutePosition(item, member.position, frame.id, framed) : item;
      });
      mutate({ nodes: normalizeParentNodeOrder(moved) });
      return frame.id;
    },
    ungroup(groupId: string) {
      const { nodes } = document;
      const free = nodes.map(item =>
        item.parentId === groupId
          ? placeAtAbsolutePosition(item, getNodeAbsolutePosition(item, nodes), null, nodes)
          : item,
      );
      mutate({ nodes: free.filter(({ id }) => id !== groupId) });
    },

    fold(hostId: string, memberIds: string[]) {
      history.recordPositionHistory();
      const anchor = getNodeAbsolutePosition(find(hostId), document.nodes);
      document.setNodes(nodes =>
        nodes.map(item => {
          if (item.id === hostId) return withData(item, { foldStack: { memberIds, anchor } });
          return memberIds.includes(item.id)
            ? { ...withData(item, { foldedInto: hostId }), hidden: true }
            : item;
        }),
      );
    },
    unfold(hostId: string) {
      history.recordPositionHistory();
      document.setNodes(nodes => unfoldStack(nodes, hostId) ?? nodes);
    },
    stack(hostIds: string[]) {
      history.recordPositionHistory();
      document.setNodes(nodes => mergeFoldStacks(nodes, hostIds));
    },

    duplicate(id: string, options?: CopyOptions): string[] {
      const { nodes, connections } = document;
      const copies = copyRelatedSubgraph(
        [id],
        nodes,
        connections,
        () => newId('copy'),
        () => newId('c'),
        options,
      );
      if (copies) add(copies);
      return copies?.nodes.map(copy => copy.id) ?? [];
    },
    paste(ids: string[], point: Point): string[] {
      const { nodes, connections } = document;
      const picked = expandWithGroupMembers(ids, nodes).nodes;
      const copies = remapPastedNodes(
        picked,
        connections,
        nodes,
        () => newId('paste'),
        () => newId('c'),
      );
      add({ ...copies, nodes: placePastedNodes(nameCopies(copies, picked, nodes), point) });
      return copies.nodes.map(copy => copy.id);
    },
    remove(ids: string[]) {
      const { nodes, connections } = document;
      const removed = new Set(ids);
      const touches = ({ source, target }: CanvasConnection) => removed.has(source) || removed.has(target);
      const rest = nodes
        .filter(({ id }) => !removed.has(id))
        .map(item =>
          item.parentId && removed.has(item.parentId)
            ? placeAtAbsolutePosition(item, getNodeAbsolutePosition(item, nodes), null, nodes)
            : item,
        );
      const sound = normalizeFoldState(rest);
      const affected = differences(nodes, sound)[1];
      history.recordDeleteHistory({
        deletedNodes: nodes.filter(({ id }) => removed.has(id)),
        deletedConnections: connections.filter(touches),
        affectedNodes: affected.map(after => ({ before: find(after.id), after })),
      });
      document.change({ nodes: sound, connections: connections.filter(item => !touches(item)) });
    },
  };
}

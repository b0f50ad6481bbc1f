/*
 * Carries out the user's actions on the open canvas: adding a text node, writing its prompt,
 * connecting two nodes and deleting the selection. Adding, connecting and removing take the
 * current lists from openDocument, hand undoRouter the records before and after, and only then
 * change the document. They do nothing while the canvas is readonly.
 */
import { buildConnection, canConnect } from '@/canvas/model/connections';
import { normalizeFoldState } from '@/canvas/model/folds/foldLinks';
import { getNodeAbsolutePosition, placeAtAbsolutePosition } from '@/canvas/model/geometry';
import { filterList, mapList } from '@/canvas/model/lists';
import { withData } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasConnection, ContentNode } from '@/canvas/model/records';
import { selectExactly } from '@/canvas/model/selection';
import { newRecordId } from '@/common/recordId';

const textBlock = { width: 300, height: 180 };

/** What the user does to the open canvas. Each command is one step of its history. */
export const canvasCommands = {
  addText() {
    if (isCanvasReadonly()) return;
    const { nodes, selectedNodeIds } = openDocument;
    const node: ContentNode = {
      id: `node-${newRecordId()}`,
      type: 'UNIVERSAL',
      position: placeNearAnchor({ nodes, anchorId: selectedNodeIds.at(-1), block: textBlock }).position,
      ...textBlock,
      style: textBlock,
      data: { mode: 'TEXT', status: 'idle', prompt: '' },
    };
    // Empty before lists with one node after describe a pure addition, so the existing nodes stay
    // out of the history entry.
    undoRouter.recordCanvasNodeMutationHistory({
      beforeNodes: [],
      afterNodes: [node],
      beforeConnections: [],
      afterConnections: [],
    });
    // The selected flags on the nodes and selectedNodeIds are written in one change, so the two
    // records of the selection agree.
    openDocument.change({ nodes: selectExactly([...nodes, node], [node.id]), selectedNodeIds: [node.id] });
  },

  writeText(id: string, prompt: string) {
    openDocument.setNodes(nodes =>
      mapList(nodes, node => (node.id === id ? withData(node, { prompt }) : node)),
    );
  },

  connect(source: string, target: string) {
    const { nodes, connections } = openDocument;
    if (isCanvasReadonly() || !canConnect(source, target, nodes, connections)) return;
    const connection = buildConnection(source, target, Date.now());
    undoRouter.recordCanvasNodeMutationHistory({
      beforeNodes: [],
      afterNodes: [],
      beforeConnections: [],
      afterConnections: [connection],
    });
    openDocument.setConnections([...connections, connection]);
  },

  // Goes by the selected flags, not by selectedNodeIds. A connection also goes when either end
  // does: with A joined to B and only A selected, A and the connection are removed and B stays.
  removeSelected() {
    const { nodes, connections } = openDocument;
    const deletedNodes = nodes.filter(node => node.selected);
    const ids = new Set(deletedNodes.map(({ id }) => id));
    const isDeleted = ({ source, target, selected }: CanvasConnection) =>
      selected || ids.has(source) || ids.has(target);
    const deletedConnections = connections.filter(isDeleted);
    if (deletedNodes.length + deletedConnections.length === 0 || isCanvasReadonly()) return;

    // A surviving child of a deleted parent is placed by its absolute position without a parent.
    // The position is worked out from the unfiltered list, where the parent can still be found.
    const freed = mapList(nodes, node =>
      node.parentId && ids.has(node.parentId)
        ? placeAtAbsolutePosition(node, getNodeAbsolutePosition(node, nodes), null, nodes)
        : node,
    );
    const rest = normalizeFoldState(filterList(freed, ({ id }) => !ids.has(id)));
    undoRouter.recordCanvasDeleteHistory({
      deletedNodes,
      deletedConnections,
      affectedNodes: rest.flatMap(after => {
        // The document still holds the old list here, so this must run before the change below.
        // Comparing identity keeps untouched nodes out of the history.
        const before = openDocument.node(after.id);
        return !before || before === after ? [] : { before, after };
      }),
    });
    openDocument.change({
      nodes: rest,
      connections: filterList(connections, connection => !isDeleted(connection)),
      selectedNodeIds: [],
    });
  },
};

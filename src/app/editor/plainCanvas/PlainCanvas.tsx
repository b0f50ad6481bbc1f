/*
 * Shows the open document in React Flow and writes the user's changes back to it. Nodes,
 * connections and viewport are read from the document and turned into flow items; moves, edits and
 * new connections go through handlers that change the document, which then draws the canvas again.
 * While it is mounted, it also connects the undo router, tells the placement code which area is
 * visible and listens to the keys. A toolbar over the canvas offers the basic commands.
 */
import { Background, type Connection, ReactFlow } from '@xyflow/react';
import '@xyflow/react/dist/base.css';
import { Redo2, Trash2, Type, Undo2 } from 'lucide-react';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { useOpenDocument } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { provideVisibleArea } from '@/canvas/model/placement/placeNearAnchor';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { readViewport } from '../viewportPersistence';
import { canvasCommands } from './commands';
import { applyEdgeChanges, applyNodeChanges, toFlowEdge, toFlowNode } from './flowItems';
import { listenToCanvasKeys } from './keys';
import { GroupFrame, NodeCard } from './NodeCard';
import styles from './plainCanvas.module.css';

/**
 * Kept outside the component: with a new object on each render, React Flow would take the node
 * types as changed. The keys are the values of a node's `type`.
 */
const nodeTypes = { UNIVERSAL: NodeCard, group: GroupFrame };

/**
 * The flag is shared by panning, zooming and dragging; each start below has its matching end,
 * without which the canvas would count as moving for good.
 */
const startGesture = () => renderQualityStore.setGestureActive(true);
const endGesture = () => renderQualityStore.setGestureActive(false);

/** The part of the canvas that is on screen, so that new nodes are placed there. */
function visibleArea() {
  // The viewport is a shift in screen pixels, so it is negated and divided by the zoom. With x
  // -200, y 100, zoom 2 and a window of 1200 by 800, the area starts at 100, -50 and measures 600
  // by 400.
  const { x, y, zoom } = openDocument.viewport;
  return {
    left: -x / zoom,
    top: -y / zoom,
    width: window.innerWidth / zoom,
    height: window.innerHeight / zoom,
  };
}

/** The open project's nodes as plain cards, until the canvas has a view of its own. */
export function PlainCanvas({ projectId, onSave }: { projectId: string; onSave: () => void }) {
  const nodes = useOpenDocument('nodes');
  const connections = useOpenDocument('connections');
  const viewport = useOpenDocument('viewport');
  const isReadonly = useSyncExternalStore(subscribeToReadonly, peekCanvasReadonly);
  // Converted again only when the list itself changes, so a mere pan doesn't rebuild all the flow
  // items.
  const flowNodes = useMemo(() => nodes.map(toFlowNode), [nodes]);
  const edges = useMemo(() => connections.map(toFlowEdge), [connections]);
  // Asked once per project: a record written while the user looks around doesn't change the
  // answer. A project without one is fitted into view, if it has nodes.
  const isKnownPlace = useMemo(() => readViewport(projectId) !== undefined, [projectId]);
  useEffect(() => undoRouter.connect(), []);
  useEffect(() => provideVisibleArea(visibleArea), []);
  // A new `onSave` takes the listener off and puts it on again, so callers do well to pass a
  // stable function.
  useEffect(() => listenToCanvasKeys(onSave), [onSave]);

  // React Flow is fully controlled here: a change that its handler doesn't bring into the document
  // isn't shown. Its own delete key is switched off, so it removes nothing by itself.
  return (
    <div className={styles.canvas}>
      <ReactFlow
        nodes={flowNodes}
        edges={edges}
        nodeTypes={nodeTypes}
        viewport={viewport}
        onViewportChange={openDocument.setViewport}
        fitView={!isKnownPlace && nodes.length > 0}
        fitViewOptions={{ maxZoom: 1 }}
        minZoom={0.05}
        nodesDraggable={!isReadonly}
        nodesConnectable={!isReadonly}
        deleteKeyCode={null}
        onNodesChange={applyNodeChanges}
        onEdgesChange={applyEdgeChanges}
        onConnect={({ source, target }: Connection) => canvasCommands.connect(source, target)}
        onMoveStart={startGesture}
        onMoveEnd={endGesture}
        onNodeDragStart={() => {
          // Recorded before anything moves, so that undo brings back the positions from before the
          // drag, and one drag is one step.
          undoRouter.recordCanvasPositionHistory();
          startGesture();
        }}
        onNodeDragStop={endGesture}
        proOptions={{ hideAttribution: true }}
      >
        <Background gap={24} />
      </ReactFlow>
      <Tools isReadonly={isReadonly} />
    </div>
  );
}

const followUndo = (listener: () => void) => onWindowEvent('orvex_undo_state', listener);

/** The user writes at once, without another click. The field comes with the next frame. */
function addText() {
  canvasCommands.addText();
  // The field is found by the class of a selected node, so the new text must be selected by then;
  // without a match nothing gets the focus.
  requestAnimationFrame(() =>
    document.querySelector<HTMLElement>('.react-flow__node.selected textarea')?.focus(),
  );
}

function Tools({ isReadonly }: { isReadonly: boolean }) {
  // Subscribed here and not in the canvas, so a change of the undo state draws only the toolbar
  // again.
  const { canUndo, canRedo } = useSyncExternalStore(followUndo, () => undoRouter.availability);
  return (
    <div className={styles.tools} role="toolbar" aria-label="画布工具">
      <Button size="sm" iconLeft={<Type />} disabled={isReadonly} onClick={addText}>
        文字
      </Button>
      <IconButton label="撤销" title="撤销" disabled={!canUndo} onClick={undoRouter.handleUndo}>
        <Undo2 />
      </IconButton>
      <IconButton label="重做" title="重做" disabled={!canRedo} onClick={undoRouter.handleRedo}>
        <Redo2 />
      </IconButton>
      <IconButton
        label="删除所选"
        title="删除所选"
        disabled={isReadonly}
        onClick={canvasCommands.removeSelected}
      >
        <Trash2 />
      </IconButton>
    </div>
  );
}

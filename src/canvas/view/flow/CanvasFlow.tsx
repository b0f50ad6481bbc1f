import {
  type NodeTypes,
  ReactFlow,
  type ReactFlowProps,
  useOptionsStore,
  useReactFlowStoreApi,
} from '@xyflow/react';
import { together } from '@/common/together';
import '@xyflow/react/dist/base.css';
import { type MouseEvent, useEffect } from 'react';
import { selectConnection, selectIfNeeded } from '@/canvas/model/commands/selectNodes';
import type { CanvasViewport } from '@/canvas/model/records';
import { isTypingTarget } from '@/kit/keys';
import { isMacPlatform } from '@/platform/platformHost';
import { openNodeMenu, openPaneMenu, openQuickMenu } from '../menus/openMenu';
import { CanvasEdge } from './edges/CanvasEdge';
import { onConnect, onConnectEnd, onConnectStart } from './edges/connectionHandlers';
import { isValidConnection } from './edges/connectionRules';
import { giveWayToNodes } from './edges/giveWayToNodes';
import { startHoverHalo } from './gestures/hoverHalo';
import { startInteractionFlags } from './gestures/interactionFlags';
import { onNodesChange } from './moving/nodeChanges';
import { endNodeDrag, startNodeDrag } from './moving/nodeDrag';
import { openMediaPreview } from './preview/mediaPreview';
import {
  handleNodeClick,
  handlePaneClick,
  isAdditive,
  isCanvasFocusTarget,
  selectPressedNode,
} from './selecting/clicks';
import { startGathering } from './selecting/gathering';
import { followMarquee } from './selecting/marquee';
import { useSelectionModifierKeys } from './selecting/useSelectionModifierKeys';
import { startCanvasFocus } from './viewport/canvasFocus';
import { canvasViewport } from './viewport/canvasViewport';
import { connectKit, rememberViewport } from './viewport/connectKit';
import { zoomLimits } from './viewport/viewMath';
import { startWheelZoom } from './viewport/wheelZoom';

const isOnControl = ({ currentTarget, target }: MouseEvent) => !isCanvasFocusTarget(currentTarget, target);

/** The kit's settings never change, so its tree is drawn once. Nodes and connections come through `connectKit`. */
const settings = {
  edgeTypes: { custom: CanvasEdge },
  minZoom: zoomLimits.smallest,
  maxZoom: zoomLimits.largest,
  onlyRenderVisibleElements: true,
  // Raised with their selected node, its connections would run across the pictures between their ends.
  elevateEdgesOnSelect: false,
  panOnScroll: true,
  panOnScrollSpeed: 1,
  connectionRadius: 36,
  connectOnClick: false,
  // A mere click on a handle is a line too: it asks for the next node.
  connectionDragThreshold: 0,
  nodeDragThreshold: 2,
  paneDragThreshold: 3,
  proOptions: { hideAttribution: true },
  // The kit's own keys and double-click are off: their changes would miss the history, or our keys and wheel do the
  // same.
  deleteKeyCode: null,
  zoomActivationKeyCode: null,
  panActivationKeyCode: null,
  disableKeyboardA11y: true,
  nodesFocusable: false,
  edgesFocusable: false,
  zoomOnDoubleClick: false,

  onNodesChange,
  onConnect,
  onConnectStart,
  onConnectEnd,
  isValidConnection,
  onMoveEnd: rememberViewport,
  onPaneClick: handlePaneClick,
  onEdgeClick: (_, { id }) => selectConnection(id),
  onNodeClick: (event, { id }) =>
    handleNodeClick(id, { additive: isAdditive(event), isOnControl: isOnControl(event) }),
  onNodeDragStart(event, { id }) {
    selectPressedNode(id, isAdditive(event));
    canvasViewport.element()?.focus({ preventScroll: true });
    startNodeDrag(id);
  },
  onNodeDragStop: () => endNodeDrag(),
  onNodeDoubleClick(event, { id }) {
    if (!isOnControl(event) && !(event.target as Element).closest('[data-no-preview]')) openMediaPreview(id);
  },
  onDoubleClick(event) {
    if ((event.target as Element).matches('.react-flow__pane')) openQuickMenu(event);
  },
  onPaneContextMenu(event) {
    event.preventDefault();
    openPaneMenu(event);
  },
  onNodeContextMenu(event, { id }) {
    // While the user writes in a node, the system's menu opens, with "copy" and "paste" for the text.
    if (isTypingTarget(event.target) && (event.target as Element).closest(':focus')) return;
    event.preventDefault();
    selectIfNeeded(id);
    openNodeMenu(event, id);
  },
} satisfies ReactFlowProps;

interface CanvasFlowProps {
  /** The canvas's root. */
  element: HTMLElement;
  nodeTypes: NodeTypes;
  initialViewport: CanvasViewport;
}

/** The node-graph kit, set up for this canvas. */
export function CanvasFlow({ element, nodeTypes, initialViewport }: CanvasFlowProps) {
  const kit = useReactFlowStoreApi();
  const keys = useSelectionModifierKeys(isMacPlatform() ? 'Meta' : 'Control');
  const isReady = useOptionsStore(state => state.panZoom !== null);

  useEffect(() => {
    if (!isReady) return;
    return together(
      () => endNodeDrag({ isCancelled: true }),
      connectKit(kit, element),
      startWheelZoom(element),
      startHoverHalo(element),
      giveWayToNodes(element),
      startGathering(element),
      startCanvasFocus(),
      startInteractionFlags(),
    );
  }, [kit, element, isReady]);

  return (
    <ReactFlow
      {...settings}
      {...keys}
      nodeTypes={nodeTypes}
      defaultViewport={initialViewport}
      onSelectionStart={event => followMarquee(kit, event, isAdditive(event))}
    />
  );
}

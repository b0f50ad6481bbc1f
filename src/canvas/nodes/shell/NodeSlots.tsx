import { useViewportStore } from '@xyflow/react';
import { useCanvasInteractionFlags } from '@/canvas/view/flow/gestures/interactionFlags';
import { useNodeRegistry } from '../registry/nodeRegistry';
import { PluggedPart } from '../registry/PluggedPart';
import type { NodePanelKind, NodePart, NodeView } from '../registry/records';
import { useOpenEntries } from '../registry/useOpenEntries';
import { FloatingBox } from './FloatingBox';
import { resolveNodeOverlay, shouldShowNodeToolbar } from './overlayRules';
import { RisingBox } from './RisingBox';
import { SlidingBox } from './SlidingBox';
import { useLayerSplitRegionMode } from './useLayerSplitRegionMode';

/** The registry's parts on a node: layers and an editor's stage over its body, a bar above it, a panel under it. */
export function NodeSlots({ node }: { node: NodeView }) {
  const { layers, editors, panels } = useNodeRegistry();
  const openLayers = useOpenEntries(layers, node);
  const [editorKey] = useOpenEntries(editors, node);
  const editor = editorKey === undefined ? undefined : editors[editorKey];
  const isTaken = useLayerSplitRegionMode(node.id, node.selected) || editor !== undefined;
  const overlay = resolveNodeOverlay(node, useOpenEntries(panels, node), isTaken);
  const Panel = overlay === 'none' ? undefined : panels[overlay]?.Panel;
  return (
    <>
      {openLayers.map(key => (
        <Slot key={key} Part={layers[key]?.Layer} node={node} />
      ))}
      {editor && <Slot key={`stage ${editorKey}`} Part={editor.Stage} node={node} />}
      {editor?.Bar && (
        <FloatingBox key={`bar ${editorKey}`} side="above">
          <editor.Bar node={node} />
        </FloatingBox>
      )}
      {node.isOnlySelected && !isTaken && <Toolbar node={node} />}
      {Panel && overlay !== 'none' && <PanelBox key={overlay} kind={overlay} Panel={Panel} node={node} />}
    </>
  );
}

function Slot({ Part, node }: { Part: NodePart | undefined; node: NodeView }) {
  return <PluggedPart>{Part && <Part node={node} />}</PluggedPart>;
}

function Toolbar({ node }: { node: NodeView }) {
  const toolbars = useNodeRegistry(registry => registry.toolbars);
  const [key] = useOpenEntries(toolbars, node);
  const isMarqueeActive = useCanvasInteractionFlags(flags => flags.selDrag);
  const Bar = key === undefined ? undefined : toolbars[key]?.Bar;
  if (!Bar || !shouldShowNodeToolbar(node, isMarqueeActive)) return null;
  return (
    <FloatingBox key={key} side="above">
      <Bar node={node} />
    </FloatingBox>
  );
}

const panelClasses: Partial<Record<NodePanelKind, string>> = {
  genInfo: 'velmor-node-generation-card',
  gridSplit: 'velmor-node-grid-split',
};

function PanelBox({ kind, Panel, node }: { kind: NodePanelKind; Panel: NodePart; node: NodeView }) {
  const minWidth = useViewportStore(({ transform }) =>
    kind === 'elementEdit' ? node.size.width * transform[2] : undefined,
  );
  if (kind === 'genInfo') {
    // A node that takes its medium's shape leaves other room around it.
    return (
      <RisingBox
        key={`${node.size.width} ${node.size.height}`}
        nodeId={node.id}
        className={panelClasses[kind]}
      >
        <Panel node={node} />
      </RisingBox>
    );
  }
  return (
    <SlidingBox
      nodeId={node.id}
      className={panelClasses[kind] ?? 'velmor-node-workbench'}
      // The bar of slices keeps clear of the console by itself.
      isCard={kind !== 'gridSplit'}
      style={{ minWidth }}
    >
      <Panel node={node} />
    </SlidingBox>
  );
}

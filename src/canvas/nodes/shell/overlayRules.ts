import type { NodeOverlayKind, NodePanelKind, NodeView } from '../registry/records';

type NodeFacts = Pick<NodeView, 'data' | 'selected' | 'isOnlySelected' | 'isDragging' | 'isResizing'>;

const toolPanels: NodePanelKind[] = ['elementEdit', 'imageTool', 'audioEdit', 'extendClip'];
const standingPanels: NodePanelKind[] = ['gridSplit', 'workbench', 'genInfo'];

/** The one panel that shows under a node, of those that are open on it. */
export function resolveNodeOverlay(
  node: NodeFacts,
  open: readonly NodePanelKind[],
  isSuppressed: boolean,
): NodeOverlayKind {
  const leadsMultiStack = node.data.foldGroup && node.data.foldStack;
  if (isSuppressed || node.isDragging || node.isResizing || leadsMultiStack) return 'none';
  const allowed = node.selected ? [...toolPanels, ...standingPanels] : standingPanels;
  return allowed.find(kind => open.includes(kind)) ?? 'none';
}

export function shouldShowNodeToolbar(node: NodeFacts, isMarqueeActive: boolean): boolean {
  return node.isOnlySelected && !node.isDragging && !node.isResizing && !isMarqueeActive;
}

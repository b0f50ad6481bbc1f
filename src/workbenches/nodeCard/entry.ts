import { hasNodeMedia } from '@/canvas/model/nodeContent';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodeView, SpecialRetry } from '@/canvas/nodes/registry/records';
import { nodeToolStore } from '@/canvas/nodes/tools/nodeTool';
import { exitReferencePick, referencePickStore } from '@/canvas/view/modes/referencePick';
import { together } from '@/common/together';
import {
  consoleKeepsSelection,
  setNodeCardOpen,
  updateControlPanelVisibility,
  useConsoleVisibility,
} from '@/console/shell/visibility';
import { latePart } from '@/kit/late/latePart';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { WorkbenchEntry } from '../frame/records';
import { isChangedSinceRun } from './state/changes';

export const NodeCard = latePart(async () => (await import('./view/NodeWorkbenchCard')).NodeWorkbenchCard);

/**
 * Whether a node has a generation card: empty, text and generated nodes do. Uploads, library items and results of film
 * tools are material for the console, and a card could only offer them another model.
 */
function hasCard({ nodeKind, foldStack, mode, configNode, workbenchHost, ...data }: CanvasNodeData): boolean {
  // The prompt of an image tool's result refers to marks and references that the card doesn't have.
  if (data.imageToolRun) return false;
  if ((nodeKind && nodeKindFacts({ nodeKind })?.isWorkbench !== false) || foldStack) return false;
  const isGenerated =
    data.workbenchModel ||
    (data.apiModel && data.apiModel !== 'Asset' && !getModelConfig(data.apiModel)?.toolOnly);
  return Boolean(mode === 'TEXT' || configNode || workbenchHost || isGenerated);
}

/**
 * Hides the console while a node with a card or an open tool is selected, also during a drag, so that it doesn't
 * flicker.
 */
function tellConsole(): void {
  const [id = '', another] = openDocument.selectedNodeIds;
  const node = another ? undefined : openDocument.node(id);
  const hasPanel =
    !!node &&
    isContent(node) &&
    (hasCard(node.data) || nodeKindFacts(node.data)?.hidesConsole || nodeToolStore.getState().tool !== null);
  const isOpen = hasPanel && !peekCanvasReadonly();
  if (isOpen !== useConsoleVisibility.getState().isNodeCardOpen) setNodeCardOpen(isOpen);
}

/**
 * Reacts to a new selection. An empty node shows its card even if the user has just used the console: it can't be a
 * reference yet.
 */
function followSelection(): void {
  const [id = '', another] = openDocument.selectedNodeIds;
  const node = another ? undefined : openDocument.node(id);
  if (node && isContent(node)) {
    const isEmpty = node.data.configNode && !hasNodeMedia(node.data) && node.data.mode !== 'TEXT';
    if (isEmpty || nodeKindFacts(node.data)?.hidesConsole) updateControlPanelVisibility(false, 1);
  }
  tellConsole();
}

/** Reacts to an opened tool, which hides the console even if the user has just used that. */
function followTool({ tool }: { tool: unknown }): void {
  if (tool) updateControlPanelVisibility(false, 1);
  tellConsole();
}

/** Whether the card of a node that is selected alone is open. The console may keep the selection. */
function isCardOpen(): boolean {
  const visibility = useConsoleVisibility.getState();
  return visibility.isNodeCardOpen && !consoleKeepsSelection(visibility);
}

/** Picking references ends with the card. One whose node is off the screen isn't drawn, and still open. */
function endPickingWithCard(): void {
  const { targetNodeId, purpose } = referencePickStore.getState();
  if (!targetNodeId || purpose !== 'reference') return;
  const [id, another] = openDocument.selectedNodeIds;
  if (id !== targetNodeId || another || !isCardOpen()) exitReferencePick();
}

/** Retries a failed node with its card's settings if the user has changed them since. */
export const cardRetry: SpecialRetry = {
  appliesTo: (data, nodeId) => data.status === 'error' && hasCard(data) && isChangedSinceRun(nodeId, data),
  async retry(nodeId) {
    const [{ cardOf }, { runCard }] = await Promise.all([import('./state/card'), import('./run/runCard')]);
    await runCard(cardOf(nodeId));
  },
};

/** Shows the generation card under a node that is selected alone. Answers how to stop. */
function startCanvas(): () => void {
  const workbench = {
    Panel: NodeCard,
    subscribe: (listener: () => void) => useConsoleVisibility.subscribe(listener),
    isOpen: ({ isOnlySelected, data }: Pick<NodeView, 'isOnlySelected' | 'data'>) =>
      isOnlySelected && !nodeKindFacts(data)?.hidesConsole && isCardOpen(),
  };
  const stop = together(
    registerNodeParts({ panels: { workbench }, retries: { nodeCard: cardRetry } }),
    openDocument.subscribe('selectedNodeIds', followSelection),
    openDocument.subscribe('nodes', tellConsole),
    subscribeToReadonly(tellConsole),
    nodeToolStore.subscribe(followTool),
    () => setNodeCardOpen(false),
    openDocument.subscribe('selectedNodeIds', endPickingWithCard),
    useConsoleVisibility.subscribe(endPickingWithCard),
    endPickingWithCard,
  );
  tellConsole();
  return stop;
}

export const nodeCardEntry: WorkbenchEntry = { startCanvas };

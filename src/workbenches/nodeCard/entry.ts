import { hasNodeMedia } from '@/canvas/model/nodeContent';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodeView, SpecialRetry } from '@/canvas/nodes/registry/records';
import { nodeToolStore } from '@/canvas/nodes/tools/nodeTool';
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
 * An empty, a text or a generated node. Uploads, library items and what tools have made of films are material for the
 * console: their card could only offer another model.
 */
function hasCard({ nodeKind, foldStack, mode, configNode, workbenchHost, ...data }: CanvasNodeData): boolean {
  // An image tool has sent marks and references of its own, which its words speak of.
  if (data.imageToolRun) return false;
  if ((nodeKind && nodeKindFacts({ nodeKind })?.isWorkbench !== false) || foldStack) return false;
  const isGenerated =
    data.workbenchModel ||
    (data.apiModel && data.apiModel !== 'Asset' && !getModelConfig(data.apiModel)?.toolOnly);
  return Boolean(mode === 'TEXT' || configNode || workbenchHost || isGenerated);
}

/** The console gives way for as long as such a node is selected, so it doesn't come and go with every drag. */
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

/** A node that was just added is no reference yet, whatever the user did in the console before: it needs its card. */
function followSelection(): void {
  const [id = '', another] = openDocument.selectedNodeIds;
  const node = another ? undefined : openDocument.node(id);
  if (node && isContent(node)) {
    const isEmpty = node.data.configNode && !hasNodeMedia(node.data) && node.data.mode !== 'TEXT';
    if (isEmpty || nodeKindFacts(node.data)?.hidesConsole) updateControlPanelVisibility(false, 1);
  }
  tellConsole();
}

/** A tool that opens is what the user turns to, whatever was done in the console before. */
function followTool({ tool }: { tool: unknown }): void {
  if (tool) updateControlPanelVisibility(false, 1);
  tellConsole();
}

/** A failed node that the user has corrected since runs as its card shows it. */
export const cardRetry: SpecialRetry = {
  appliesTo: (data, nodeId) => data.status === 'error' && hasCard(data) && isChangedSinceRun(nodeId, data),
  async retry(nodeId) {
    const [{ cardOf }, { runCard }] = await Promise.all([import('./state/card'), import('./run/runCard')]);
    await runCard(cardOf(nodeId));
  },
};

/** Puts the generation card under the one node that is plainly selected. Answers how to stop. */
function startCanvas(): () => void {
  const workbench = {
    Panel: NodeCard,
    subscribe: (listener: () => void) => useConsoleVisibility.subscribe(listener),
    isOpen({ isOnlySelected, data }: Pick<NodeView, 'isOnlySelected' | 'data'>) {
      const visibility = useConsoleVisibility.getState();
      return (
        isOnlySelected &&
        !nodeKindFacts(data)?.hidesConsole &&
        visibility.isNodeCardOpen &&
        !consoleKeepsSelection(visibility)
      );
    },
  };
  const stops = [
    registerNodeParts({ panels: { workbench }, retries: { nodeCard: cardRetry } }),
    openDocument.subscribe('selectedNodeIds', followSelection),
    openDocument.subscribe('nodes', tellConsole),
    subscribeToReadonly(tellConsole),
    nodeToolStore.subscribe(followTool),
    () => setNodeCardOpen(false),
  ];
  tellConsole();
  return () => {
    for (const stop of stops) stop();
  };
}

export const nodeCardEntry: WorkbenchEntry = { startCanvas };

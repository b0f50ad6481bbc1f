import type { NodeKind } from '@/canvas/model/nodeKinds';
import { useNodeRegistry } from '@/canvas/nodes/registry/nodeRegistry';
import { connectCommandNeighbours } from '@/canvas/view/commands/neighbours';
import { startCanvasCommands } from '@/canvas/view/commands/start';
import type { AddNodeItem } from '@/canvas/view/menus/addNodeItems';
import { answerAgentRequests } from '@/canvas/view/results/start';
import { together } from '@/common/together';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { answerCommandRequests, answerNodeRequests } from './outsideRequests';

// For as long as the page lives: a tool may finish after its editor has been left.
answerAgentRequests();
answerNodeRequests();

function workbenchNodes(): AddNodeItem[] {
  const features = getCurrentConfigs();
  return Object.entries(useNodeRegistry.getState().newNodes)
    .filter(([, { feature }]) => !feature || features[feature])
    .map(([key, offered]) => ({
      key,
      createData: () => ({ nodeKind: key as NodeKind, status: 'idle' }),
      ...offered,
    }));
}

/** The canvas's keys, menus, drops and pastes, with what they need of later rooms. Answers how to stop. */
export function startCommands(): () => void {
  const disconnect = connectCommandNeighbours({ workbenchNodes });
  return together(answerCommandRequests(), startCanvasCommands(), disconnect);
}

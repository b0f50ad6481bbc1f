import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { buildConnection } from '@/canvas/model/connections';
import { pendingMidjourneyActions } from '@/canvas/model/midjourney';
import { openDocument } from '@/canvas/model/openDocument';
import type { NodeErrorState, Point } from '@/canvas/model/records';
import { settleGenerationSuccess } from '@/generation/results/settlement';
import { updateNodeData } from '@/projects/services';
import { autoNameFrom, contentNode } from './besideSource';

interface MidjourneyAction {
  resultNodeId?: string;
  position: Point;
  prompt?: string;
  apiModel: string;
  sourceNodeId: string;
}

export function addMidjourneyActionNode(action: MidjourneyAction): void {
  const { resultNodeId, position, prompt, apiModel, sourceNodeId } = action;
  const source = contentNode(sourceNodeId);
  const node = buildContentNode(
    position,
    {
      prompt: prompt || 'Midjourney Action 结果',
      autoName: autoNameFrom('MJ 操作', source),
      status: 'loading',
      loadingStartedAt: Date.now(),
      mjActionPending: true,
      apiModel,
      refNodeIds: [sourceNodeId],
    },
    { id: resultNodeId || undefined },
  );
  const connections = source && [{ ...buildConnection(sourceNodeId, node.id, Date.now()), animated: true }];
  if (addToCanvas({ nodes: [node], connections })) pendingMidjourneyActions.add(node.id);
}

export function settleMidjourneyAction({
  resultNodeId,
  imageUrl,
  errorState,
}: {
  resultNodeId: string;
  imageUrl?: string;
  errorState?: NodeErrorState;
}): void {
  if (!resultNodeId) return;
  pendingMidjourneyActions.delete(resultNodeId);
  if (imageUrl) {
    const data = { image: imageUrl, status: 'success', mjActionPending: false } as const;
    updateNodeData(resultNodeId, data);
    settleGenerationSuccess({ resultNodeId, getNodes: () => openDocument.nodes, data });
  } else if (errorState) updateNodeData(resultNodeId, { ...errorState, mjActionPending: false });
}

/*
 * Opens the telemetry of one layer run and answers three ways to close it. A run reports `fail` or
 * `succeed` first and `end` last. Success goes through the general settlement of generations, and
 * a failure does so too if the node has a request id, after it has been settled as failed.
 */
import { openDocument } from '@/canvas/model/openDocument';
import { settleGenerationSuccess } from '@/generation/results/settlement';
import { beginRunTelemetry } from '@/generation/runner/runTelemetry';
import { peekRequestId } from '@/models/transport/requestIds';
import { settleNodeTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { updateNodeData } from '@/projects/services';
import type { LayerSplitChannel } from './channel';

/** Usage statistics of one run, and where its costs are noted. */
export function beginLayerTelemetry(nodeId: string, { modelId, apiModelId, apiProvider }: LayerSplitChannel) {
  const telemetry = beginRunTelemetry(
    {
      nodeId,
      featureKey: 'tool.layer-split',
      entry: 'panel',
      mode: 'IMAGE',
      modelId: apiModelId,
      provider: apiProvider,
    },
    updateNodeData,
  );
  // Called without an argument for a full success; a partial one passes its error code and the
  // number of layers that came.
  const settle = (settleExtra?: { errorCode: string; partialN: number }) =>
    settleGenerationSuccess({
      resultNodeId: nodeId,
      // A function, so that the nodes are read at settlement and include what the run has written
      // since it started.
      getNodes: () => openDocument.nodes,
      data: { apiModel: modelId, mode: 'IMAGE' },
      settleExtra,
    });
  return {
    fail(errorText: string) {
      // The first end of a task counts. Later ones only add the costs.
      settleNodeTaskTelemetry(nodeId, { status: 'failed', errorText });
      if (peekRequestId(nodeId)) settle();
    },
    succeed: settle,
    end: telemetry.end,
  };
}

export type LayerTelemetry = ReturnType<typeof beginLayerTelemetry>;

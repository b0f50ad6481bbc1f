import { rerunFailureOf } from '@/canvas/model/previousResult';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { platformHost } from '@/platform/platformHost';
import { neighbours } from '../neighbours';
import type { NodePatch, RunNodeData } from '../records';
import { buildNodeErrorState, collectErrorMessages } from '../results/errors';
import type { RunApiTask } from './dispatchContract';
import { generationProgress } from './generationProgress';
import { slotResultId } from './resultIds';
import type { RunNodes } from './runNodes';
import { duplicateRunErrorCode, hasRunningTask, nodeRunEpochs } from './runTables';
import { aggregateSubtaskResults, type SubtaskResult } from './slots';

const log = createLog('generation');
const duplicateLog = createLog('重复下发拦截');

/** Notes the page's last steps for the report of a crash. */
const leaveBreadcrumb = (kind: string, detail: string) =>
  platformHost.shell.recordBreadcrumb?.({ kind, detail });

interface Collaborators {
  nodes: RunNodes;
  runApiTask: RunApiTask;
  saveSoon(): void;
}

export function createFanOut({ nodes, runApiTask, saveSoon }: Collaborators) {
  async function runMultiImageSubtasks(
    nodeId: string,
    count: number,
    run: (resultId: string) => ReturnType<RunApiTask>,
  ) {
    // A new token would silence the slots that are running, and the runner would refuse their successors.
    if (hasRunningTask(nodeId))
      throw Object.assign(new Error(`任务已在运行中: ${nodeId}`), { code: duplicateRunErrorCode });
    const token = nodeRunEpochs.begin(nodeId);
    const write = (patch: NodePatch) => nodeRunEpochs.isCurrent(nodeId, token) && nodes.write(nodeId, patch);
    write({ slotsPending: true, images: Array.from({ length: count }, () => '') });

    async function runSlot(index: number): Promise<SubtaskResult> {
      const resultId = slotResultId(nodeId, index);
      try {
        return { index, url: await run(resultId) };
      } catch (error) {
        log.error(`多图子任务失败 [${resultId}]:`, error);
        return { index, error };
      }
    }

    const results = await Promise.all(Array.from({ length: count }, (_, index) => runSlot(index)));
    neighbours.refreshCreditsSilently();
    if (!nodeRunEpochs.isCurrent(nodeId, token)) return;
    write(aggregateSubtaskResults(results, count, nodes.read(nodeId)));
    generationProgress.clearNode(nodeId);
    nodeRunEpochs.end(nodeId, token);
    saveSoon();
  }

  function reportFailure(resultId: string, error: unknown, kind: string, context: string) {
    const message = collectErrorMessages(error);
    if (isRecord(error) && error.code === duplicateRunErrorCode) {
      return duplicateLog.warn(`${resultId}: ${message}`);
    }
    log.error(`${kind} task failed [${resultId}] ${context}: ${message}`);
    leaveBreadcrumb('generate-fail', context);
    // The runner's own record says more.
    const data = nodes.read(resultId) ?? {};
    if (data.status !== 'error' && !rerunFailureOf(data)) nodes.write(resultId, buildNodeErrorState(error));
  }

  /**
   * Starts all results of a run at once, and ends when the last one has. A failure stays on its own node. Several pictures
   * share a node.
   */
  return async function dispatchBatchRuns(
    resultIds: readonly string[],
    data: RunNodeData,
    imageCount: number,
  ): Promise<void> {
    const { apiModel, taskType, mode, apiRefImages: images } = data;
    const context = `model=${apiModel || '?'} feature=${taskType ?? 'unresolved'}`;

    function start(nodeId: string) {
      const run = (resultId: string, batchImageCount?: number) =>
        runApiTask({ resultId, data, images, batchImageCount });
      if (imageCount === 1) return run(nodeId);
      const isOneRequest = getModelConfig(apiModel)?.fixedImageCount === imageCount;
      return isOneRequest ? run(nodeId, imageCount) : runMultiImageSubtasks(nodeId, imageCount, run);
    }

    const runResult = (resultId: string) =>
      nodes.during(resultId, async () => {
        await start(resultId).catch(error =>
          reportFailure(resultId, error, mode === 'VIDEO' ? 'Video' : 'Image', context),
        );
      });

    leaveBreadcrumb('generate-start', context);
    await Promise.all(resultIds.map(runResult));
    leaveBreadcrumb('generate-done', context);
  };
}

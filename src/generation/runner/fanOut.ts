import { rerunFailureOf } from '@/canvas/model/previousResult';
import type { NodeMode } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { platformHost } from '@/platform/platformHost';
import { neighbours } from '../neighbours';
import type { BatchResult, NodePatch, RunNodeData } from '../records';
import { buildNodeErrorState, collectErrorMessages } from '../results/errors';
import type { RunApiTask } from './dispatchContract';
import { generationProgress } from './generationProgress';
import { slotResultId } from './resultIds';
import type { RunNodes } from './runNodes';
import { duplicateRunErrorCode, hasRunningTask, nodeRunEpochs } from './runTables';
import { aggregateSubtaskResults, openSlotsOf, type SubtaskResult } from './slots';

const log = createLog('generation');
const duplicateLog = createLog('重复下发拦截');

/** Notes the page's last steps for the report of a crash. */
const leaveBreadcrumb = (kind: string, detail: string) =>
  platformHost.shell.recordBreadcrumb?.({ kind, detail });

export interface BatchRunRequest {
  batchResults: readonly BatchResult[];
  nodeData: RunNodeData;
  mode: NodeMode;
  allRefImages: readonly string[];
  effectiveTaskType?: TaskType;
  /** With this or the next field set, all references go into each run, so only the first batch is run. */
  isFirstLastFrameMode?: boolean;
  enableMultiImageFusion?: boolean;
}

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
    write(aggregateSubtaskResults(results, count, openSlotsOf(nodes.read(nodeId) ?? {}).length));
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

  /** Starts all results of a run at once, and ends when the last one has. A failure stays on its own node. */
  return async function dispatchBatchRuns(request: BatchRunRequest): Promise<void> {
    const { batchResults, nodeData, mode, allRefImages, effectiveTaskType } = request;
    const context = `model=${nodeData.apiModel || '?'} feature=${effectiveTaskType ?? 'unresolved'}`;
    const isFusion =
      batchResults[0]?.isFusion || request.enableMultiImageFusion || request.isFirstLastFrameMode;

    function start({ sourceId, isMultiImageMode, imageCount }: BatchResult, resultId: string) {
      const run = (id: string, batchImageCount?: number) =>
        runApiTask(sourceId, id, nodeData, mode, allRefImages, effectiveTaskType, batchImageCount);
      if (isFusion || mode === 'VIDEO' || !isMultiImageMode) return run(resultId);
      const count = imageCount || 1;
      const isOneRequest = getModelConfig(nodeData.apiModel)?.fixedImageCount === count;
      return isOneRequest ? run(resultId, count) : runMultiImageSubtasks(resultId, count, run);
    }

    const runResult = (batch: BatchResult, resultId: string) =>
      nodes.during(resultId, async () => {
        await start(batch, resultId).catch(error =>
          reportFailure(resultId, error, mode === 'VIDEO' ? 'Video' : 'Image', context),
        );
      });

    leaveBreadcrumb('generate-start', `${context} batches=${batchResults.length}`);
    const batches = isFusion ? batchResults.slice(0, 1) : batchResults;
    await Promise.all(batches.flatMap(batch => batch.resultIds.map(resultId => runResult(batch, resultId))));
    leaveBreadcrumb('generate-done', `${context} batches=${batchResults.length}`);
  };
}

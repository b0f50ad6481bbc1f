import type { DocumentStore } from '@/canvas/model/documentStore';
import { type CanvasNodeData, type ContentNode, isContent } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { readAccountId } from '@/platform/identity';
import { getPageInstallId } from '@/platform/installId';
import { adoptTaskTelemetry, settleNodeTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { pollVideoTask } from '../families/video/pollTask';
import type { GenerationTaskState } from '../records';
import { buildNodeErrorState } from '../results/errors';
import { awayTasks } from './awayTasks';
import { generationProgress } from './generationProgress';
import { freshLoadingState, isValidTime, loadingBudgetFor } from './loadingState';
import { resolveAccessForModel, trustedEndpoint } from './modelAccess';
import { finalizeOrphan } from './orphans';
import { isVirtualResultId } from './resultIds';
import { hasResumingTask, hasRunningTask, nodeRunEpochs, resumingTasks, runningTasks } from './runTables';
import type { RunnerCollaborators } from './taskRunner';
import { collectResumableTasks, ownTaskFields, reconnectableTaskOf } from './taskState';

const log = createLog('GenTask');
const failureLog = createLog('恢复任务失败');

interface Collaborators
  extends Pick<RunnerCollaborators, 'nodes' | 'handleTaskResult' | 'settleSuccess' | 'saveSoon'> {
  document: Pick<DocumentStore, 'nodes'>;
  isReadonly(): boolean;
  /** A node that began to load before this moment was left behind by an earlier page. */
  pageLoadedAt: number;
}

/** Another device's task is left to that device, unless it has evidently given up. */
export function shouldAdoptTask(
  { originDeviceId, startedAt }: { originDeviceId?: string; startedAt: number },
  { deviceId, now, budgetMs }: { deviceId: string; now: number; budgetMs: number },
): boolean {
  return !originDeviceId || originDeviceId === deviceId || now - startedAt > budgetMs;
}

/** Goes on waiting for videos that were paid for before this page, or before their wait failed. */
export function createResumer(collaborators: Collaborators) {
  const { document, nodes, isReadonly, handleTaskResult, settleSuccess, saveSoon, pageLoadedAt } =
    collaborators;

  async function deliver(
    nodeId: string,
    resultId: string,
    task: GenerationTaskState,
    isValid: () => boolean,
  ) {
    const { taskId, pollType, model, telemetryTaskUid } = task;
    const { loadingStartedAt } = nodes.read(nodeId) ?? {};
    const startedAt = isValidTime(loadingStartedAt) ? loadingStartedAt : Date.now();
    const systemId = readAccountId();
    log.info(`resume-start node=${nodeId} taskId=${taskId} pollType=${pollType} model=${model}`);
    if (telemetryTaskUid) adoptTaskTelemetry(telemetryTaskUid, resultId, startedAt, nodeId);
    // Without its model: how long this wait takes says nothing about the model.
    generationProgress.begin(resultId, 'video', { startedAt });
    generationProgress.markAsync(resultId);

    const { apiKey } = resolveAccessForModel(model);
    if (!apiKey) throw new Error('Missing API key, cannot resume task');
    const onProgress = (percent: number) => generationProgress.noteServerPct(resultId, percent);
    const url = await pollVideoTask(
      pollType,
      taskId,
      apiKey,
      trustedEndpoint(model, task.apiEndpoint),
      onProgress,
    );
    if (!url) {
      log.warn(`resume-empty-url node=${nodeId} taskId=${taskId} pollType=${pollType}`);
      settleNodeTaskTelemetry(resultId, {
        status: 'failed',
        errorCode: 'EMPTY_RESULT',
        errorClass: 'EMPTY_RESULT',
      });
      return;
    }
    if (isValid()) {
      generationProgress.markDone(resultId);
      await handleTaskResult(resultId, url, 'video', { apiModel: model }, apiKey);
    }
    settleSuccess({
      resultNodeId: nodeId,
      data: { video: url, apiModel: model },
      requestId: task.newapiRequestId,
      systemId,
    });
  }

  async function resumePersistedTask(nodeId: string, resultId: string, task: GenerationTaskState) {
    if (runningTasks.has(resultId) || resumingTasks.has(resultId)) return;
    // The slots of a node share one token. A new run of the node ends its validity for good.
    const token = nodeRunEpochs.current(nodeId) ?? nodeRunEpochs.begin(nodeId);
    const isValid = () => {
      const isCurrent = nodeRunEpochs.isCurrent(nodeId, token);
      if (!isCurrent) log.warn(`stale-run-dropped result=${resultId} via=resume`);
      return isCurrent;
    };
    resumingTasks.add(resultId);
    await nodes.during(nodeId, async () => {
      try {
        await deliver(nodeId, resultId, task, isValid);
      } catch (error) {
        failureLog.error(`${resultId}:`, error);
        resumingTasks.delete(resultId);
        const isCurrent = isValid();
        const state = buildNodeErrorState(error, undefined, isCurrent ? {} : { nodeId });
        if (!isCurrent || (isVirtualResultId(resultId) && hasResumingTask(nodeId))) return;
        // The network or the key may be back in a minute, and the video is paid for: the task stays.
        log.info(`reconnect-failed-preserved node=${nodeId} taskId=${task.taskId}`);
        nodes.write(nodeId, { ...state, timeoutReconnectable: true });
        saveSoon();
      } finally {
        resumingTasks.delete(resultId);
        if (nodeRunEpochs.isCurrent(nodeId, token) && !hasResumingTask(nodeId)) {
          generationProgress.clearNode(nodeId);
          nodeRunEpochs.end(nodeId, token);
        }
      }
    });
  }

  function isOwnTask(
    { originDeviceId }: GenerationTaskState,
    { loadingStartedAt = 0, loadingBudgetMs }: CanvasNodeData,
  ) {
    const budgetMs = loadingBudgetFor('VIDEO', loadingBudgetMs);
    return shouldAdoptTask(
      { originDeviceId, startedAt: loadingStartedAt },
      { deviceId: getPageInstallId(), now: Date.now(), budgetMs },
    );
  }

  function resumeNode(node: ContentNode) {
    const { id, data } = node;
    const missed = data.taskId ? undefined : awayTasks.find(id, data);
    if (missed) nodes.write(id, ownTaskFields(missed));
    const tasks = collectResumableTasks({ ...node, data: nodes.read(id) ?? data });
    for (const [resultId, task] of tasks) {
      const isOwn = isOwnTask(task, data);
      nodes.write(id, { remoteGenerating: isOwn ? undefined : true });
      if (isOwn) void resumePersistedTask(id, resultId, task);
    }
    const isLeftBehind = typeof data.loadingStartedAt === 'number' && data.loadingStartedAt < pageLoadedAt;
    if (tasks.size === 0 && (isLeftBehind || data.status !== 'loading'))
      nodes.write(id, finalizeOrphan(node));
  }

  return {
    /** Looks at every node of the open project that waits for something which nobody brings. */
    resumeOpenProject(): void {
      if (isReadonly()) return;
      nodes.catchUp();
      for (const node of document.nodes.filter(isContent)) {
        const isWaiting = node.data.status === 'loading' || node.data.slotsPending;
        if (isWaiting && !hasRunningTask(node.id)) resumeNode(node);
      }
    },

    reconnectTask(nodeId: string) {
      const data = nodes.read(nodeId);
      const task = reconnectableTaskOf(data);
      const blocked = (reason: string) => log.warn(`reconnect-blocked node=${nodeId} reason=${reason}`);
      if (!data) return blocked('node-missing');
      if (hasRunningTask(nodeId)) return blocked('task-running');
      if (!task) return blocked('no-task-state');
      const { taskId, pollType, model } = task;
      nodes.write(nodeId, freshLoadingState(Date.now()));
      if (resumingTasks.has(nodeId))
        return log.info(`reconnect-attached-existing node=${nodeId} taskId=${taskId}`);
      log.info(`reconnect-start node=${nodeId} taskId=${taskId} pollType=${pollType} model=${model}`);
      void resumePersistedTask(nodeId, nodeId, task);
    },
  };
}

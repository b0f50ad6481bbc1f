import type { CanvasNodeData } from '@/canvas/model/records';
import { isOfOtherAccount, shouldAdoptTask } from '@/models/tasks/storedTask';
import { orderBook } from '@/orders/services';
import type { NodeWorkKind, SettledNode } from '@/projects/nodeWork';
import { changedKoubo, kouboFields, readKoubo } from './model/state';
import { type KouboStageName, type KouboState, kouboStageNames } from './records';
import { type KouboOutcome, mergeKouboOutcome } from './stages/outcome';

/** After this time the device that has started a stage has given up. Pieces are made one by one, if so chosen. */
const longestRunMs = 60 * 60 * 1000;
const longestSerialRunMs = 3 * longestRunMs;

/**
 * Goes on with this device's runs, and fetches orders that another device has evidently given up. A run that would
 * have to be ordered without either ends as interrupted.
 */
async function resumeStages(
  { projectId, nodeId }: Pick<SettledNode, 'projectId' | 'nodeId'>,
  state: KouboState,
  stages: readonly KouboStageName[],
) {
  const { startKouboStage } = await import('./stages/pipeline');
  for (const stage of stages) {
    const isBegun = await orderBook.isBegun({ projectId, id: nodeId, part: stage });
    if (isBegun || isOurs(state, stage)) startKouboStage(nodeId, stage, { isResumed: true });
  }
}

/** Whether a run is ours to go on with: others wait for their own account, or are left to their own device. */
export function isOurs({ stages, lipsyncMode }: KouboState, name: KouboStageName): boolean {
  const { originDeviceId, startedAt = 0, segments: ledger } = stages[name];
  const pieces = ledger && ledger.startedAt === startedAt ? ledger.segments : [];
  const tasks = [stages[name], ...pieces].filter(({ taskId }) => taskId);
  return (
    !tasks.some(isOfOtherAccount) &&
    shouldAdoptTask(
      { startedAt, originDeviceId },
      { budgetMs: lipsyncMode === 'serial' ? longestSerialRunMs : longestRunMs },
    )
  );
}

/** The stages of talking-head films. What they make reaches its film wherever the user is by then. */
export const kouboWork: NodeWorkKind<KouboOutcome> = {
  name: 'koubo.stage',

  merge(data, outcome) {
    const state = readKoubo(data);
    return { ...kouboFields(changedKoubo(state, mergeKouboOutcome(state, outcome))) };
  },

  settle(data: CanvasNodeData, { projectId, nodeId, isRunning }) {
    if (data.nodeKind !== 'koubo') return undefined;
    const state = readKoubo(data);
    const left = kouboStageNames.filter(name => state.stages[name].status === 'running' && !isRunning(name));
    if (left.length > 0) void resumeStages({ projectId, nodeId }, state, left).catch(() => {});
    return undefined;
  },
};

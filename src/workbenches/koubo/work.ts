import { getParloApiKey } from '@/account/apiConfig';
import type { CanvasNodeData } from '@/canvas/model/records';
import { shouldAdoptTask } from '@/models/tasks/storedTask';
import type { NodeWorkKind } from '@/projects/nodeWork';
import { changedKoubo, kouboFields, readKoubo, withPresentFingerprints, withStage } from './model/state';
import { type KouboStageName, type KouboState, kouboStageNames } from './records';
import { type KouboOutcome, mergeKouboOutcome } from './stages/outcome';

/** By then the device that has started a stage has evidently given up. */
const longestRunMs = 60 * 60 * 1000;

/** What was ordered for a stage that the studio was closed over can still be had, or costs nothing to make again. */
export function canGoOn({ stages }: KouboState, name: KouboStageName): boolean {
  const { taskId, segments } = stages[name];
  if (taskId || name === 'final') return true;
  // A piece that was being ordered just then may be charged: the user decides about it.
  return (
    name === 'avatar' &&
    Boolean(segments?.segments.some(segment => segment.taskId)) &&
    !segments?.segments.some(segment => segment.status === 'running' && !segment.taskId)
  );
}

async function resumeStages(nodeId: string, stages: readonly KouboStageName[]) {
  const { startKouboStage } = await import('./stages/pipeline');
  for (const stage of stages) startKouboStage(nodeId, stage, { isResumed: true });
}

/**
 * Another account's task waits for that account, or for the key of this one, and another device's run is left to that
 * device.
 */
export const isOurs = ({ stages }: KouboState, name: KouboStageName) => {
  const { taskId, accountId, originDeviceId, startedAt = 0 } = stages[name];
  if (taskId && !getParloApiKey()) return false;
  return shouldAdoptTask(
    { startedAt, originDeviceId, ...(taskId && { accountId }) },
    { budgetMs: longestRunMs },
  );
};

export const interruptedText = '上次生成未完成，应用已关闭。请重新生成。';

/** The stages of talking-head films. What they make reaches its film wherever the user is by then. */
export const kouboWork: NodeWorkKind<KouboOutcome> = {
  name: 'koubo.stage',

  merge(data, outcome) {
    const state = readKoubo(data);
    return { ...kouboFields(changedKoubo(state, mergeKouboOutcome(state, outcome))) };
  },

  settle(data: CanvasNodeData, { nodeId, isRunning }) {
    if (data.nodeKind !== 'koubo') return undefined;
    const stored = readKoubo(data);
    let state = withPresentFingerprints(stored);
    const left = kouboStageNames.filter(
      name => state.stages[name].status === 'running' && !isRunning(name) && isOurs(state, name),
    );
    const goingOn = left.filter(name => canGoOn(state, name));
    if (goingOn.length > 0) void resumeStages(nodeId, goingOn).catch(() => {});
    for (const name of left) {
      if (goingOn.includes(name)) continue;
      const ended = { status: 'error', error: interruptedText, updatedAt: Date.now() } as const;
      state = { ...state, stages: withStage(state.stages, name, ended) };
    }
    return state === stored ? undefined : { ...kouboFields({ ...state, rev: stored.rev + 1 }) };
  },
};

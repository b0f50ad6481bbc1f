import { getParloApiKey } from '@/account/apiConfig';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isOfOtherAccount, shouldAdoptTask } from '@/models/tasks/storedTask';
import type { NodeWorkKind } from '@/projects/nodeWork';
import { changedKoubo, kouboFields, readKoubo, withPresentFingerprints, withStage } from './model/state';
import {
  type KouboSegment,
  type KouboStage,
  type KouboStageName,
  type KouboState,
  kouboStageNames,
} from './records';
import { type KouboOutcome, mergeKouboOutcome } from './stages/outcome';

/** By then the device that has started a stage has evidently given up. */
const longestRunMs = 60 * 60 * 1000;

/** The pieces of a long voice, while it is those that the stage makes. */
function piecesOf({ startedAt, segments: ledger }: KouboStage): KouboSegment[] | undefined {
  return ledger && ledger.startedAt === startedAt ? ledger.segments : undefined;
}

/** What was ordered for a stage that the studio was closed over can still be had, or costs nothing to make again. */
export function canGoOn({ stages }: KouboState, name: KouboStageName): boolean {
  if (stages[name].taskId || name === 'final') return true;
  // A piece that was being ordered just then may be charged: the user decides about it.
  return piecesOf(stages[name])?.every(({ status, taskId }) => taskId || status !== 'running') ?? false;
}

async function resumeStages(nodeId: string, stages: readonly KouboStageName[]) {
  const { startKouboStage } = await import('./stages/pipeline');
  for (const stage of stages) startKouboStage(nodeId, stage, { isResumed: true });
}

/**
 * Another account's task waits for that account, or for the key of this one, and another device's run is left to that
 * device.
 */
export function isOurs({ stages }: KouboState, name: KouboStageName): boolean {
  const { originDeviceId, startedAt = 0 } = stages[name];
  const pieces = piecesOf(stages[name]);
  const tasks = [stages[name], ...(pieces ?? [])].filter(({ taskId }) => taskId);
  if ((pieces || tasks.length > 0) && !getParloApiKey()) return false;
  return (
    !tasks.some(isOfOtherAccount) &&
    shouldAdoptTask({ startedAt, originDeviceId }, { budgetMs: longestRunMs })
  );
}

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

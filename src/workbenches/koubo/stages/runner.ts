import { untilAborted } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { isOfOtherAccount, type StoredTask, storeTask, taskOwner } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { isEndpointMissing } from '@/models/tasks/taskQuery';
import { kouboStageFingerprint } from '../model/fingerprint';
import type { KouboOutputs, KouboStageName, KouboState } from '../records';
import type { KouboOutcome } from './outcome';
import { startStageTelemetry } from './telemetry';

/** What a run of a stage is given by whoever keeps the production: a node of the canvas, or a job of the digital humans. */
export interface KouboRun {
  /** The node's or the job's id. */
  ownerId: string;
  /** The production when the run began. */
  state: KouboState;
  /**
   * The studio was closed during an earlier run, which goes on: with what it has ordered, whatever was changed since.
   */
  isResumed?: boolean;
  signal: AbortSignal;
  /** Never fails; answers when a crash can't lose the outcome any more. */
  land(outcome: KouboOutcome): Promise<void>;
}

/** What a stage's body gets beside the run. */
export interface StageTask {
  /**
   * Answers the product of the stage's one paid task. What an earlier run has ordered for the same inputs is asked for
   * first. What is ordered now is remembered before anybody waits for it.
   */
  collect<Result>(
    order: (remember: (taskId: string) => Promise<void>) => Promise<Result>,
    resume: (taskId: string) => Promise<Result>,
  ): Promise<Result>;
}

const noTask = { taskId: null, accountId: null, originDeviceId: null };

export const stoppedText = '已停止生成';

/** Whether nobody will ever get anything for this task. After any other failure it may still be made, and is paid for. */
export const isTaskGone = (error: unknown): boolean => hasTaskFailed(error) || isEndpointMissing(error);

const withoutStart = ({ startedAt: _startedAt, ...task }: StoredTask) => task;

/** Runs one stage and writes down how it went. Never fails: the failure stands in the stage. */
export async function runKouboStage<Name extends KouboStageName>(
  stage: Name,
  run: KouboRun,
  body: (task: StageTask) => Promise<KouboOutputs[Name]>,
  { modelId }: { modelId?: () => string | undefined } = {},
): Promise<void> {
  const { state, signal, ownerId, isResumed = false } = run;
  const land = (write: NonNullable<KouboOutcome<Name>['write']>) =>
    run.land({ stage, write: { ...write, updatedAt: Date.now() } } as KouboOutcome);
  const earlier = state.stages[stage];
  const fingerprint = isResumed ? earlier.fingerprint : kouboStageFingerprint(state, stage);
  const isOrdered = earlier.taskId !== undefined && earlier.fingerprint === fingerprint;
  const settleTelemetry = startStageTelemetry(ownerId, stage, modelId);

  const task: StageTask = {
    async collect(order, resume) {
      const taskId = isOrdered && !isOfOtherAccount(earlier) ? earlier.taskId : undefined;
      const remember = (id: string) => land(withoutStart(storeTask(id)));
      try {
        return await untilAborted(signal, taskId ? resume(taskId) : order(remember));
      } catch (error) {
        if (isTaskGone(error)) await land(noTask);
        throw error;
      }
    },
  };

  await land({
    status: 'running',
    fingerprint,
    error: null,
    ...(!isResumed && { startedAt: Date.now() }),
    // Also without a task, so that another device leaves the run to this one.
    ...(!isOrdered && { ...noTask, ...taskOwner() }),
  });
  try {
    const output = await body(task);
    signal.throwIfAborted();
    await land({ status: 'done', fingerprint, error: null, ...noTask, output });
    settleTelemetry(true);
  } catch (error) {
    const text = signal.aborted ? stoppedText : maskSecrets(errorMessage(error));
    await land({ status: 'error', error: text });
    settleTelemetry(false);
  }
}

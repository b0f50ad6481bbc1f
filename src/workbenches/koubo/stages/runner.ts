import { untilAborted } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { isOfOtherAccount, type StoredTask, storeTask, taskOwner } from '@/models/tasks/storedTask';
import { hasTaskFailed, TaskFailedError } from '@/models/tasks/taskFailedError';
import { isEndpointMissing } from '@/models/tasks/taskQuery';
import { RefusedMediaError } from '@/storage/media/assetBytes';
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

/** What a stage's body pays with. Nothing is ordered twice, and nothing is ordered for a run that was stopped. */
export interface StageTask {
  /**
   * What was ordered before for the same inputs, or by the run that goes on: it is asked for before anything else is
   * ordered.
   */
  ordered?: string;
  /** When the run began, also if the studio was closed since. */
  startedAt: number;
  /** Pays for what is ready to be sent. The task is remembered before anybody waits for it. */
  order(submit: () => Promise<string>): Promise<string>;
  /** For what can't be ordered and waited for apart. */
  remember(taskId: string): Promise<void>;
  /** Answers what the task has made. One that will never bring anything is forgotten. */
  collect<Product>(product: Promise<Product>): Promise<Product>;
}

const noTask = { taskId: null, accountId: null, originDeviceId: null };

export const stoppedText = '已停止生成。已经下单的部分会保留，再次生成时先取回它们，不会重复下单。';

/**
 * Whether nobody will ever get anything for this task, whatever words stand around the failure. After any other it may
 * still be made, and is paid for.
 */
export const isTaskGone = (error: unknown): boolean =>
  hasTaskFailed(error) ||
  isEndpointMissing(error) ||
  (error instanceof Error && error.cause !== undefined && isTaskGone(error.cause));

/** Stores what a task has made. A link that has died will not come to life: asking again brings the same one. */
export async function keepProduct(keep: Promise<string>): Promise<string> {
  try {
    return await keep;
  } catch (cause) {
    const isDead = cause instanceof RefusedMediaError && [403, 404, 410].includes(cause.status);
    throw isDead ? new TaskFailedError('生成结果的链接已失效，请重新生成', { cause }) : cause;
  }
}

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
  // A composition orders nothing: it goes on with what is there by now.
  const fingerprint =
    isResumed && stage !== 'final' ? earlier.fingerprint : kouboStageFingerprint(state, stage);
  const isOrdered = earlier.taskId !== undefined && earlier.fingerprint === fingerprint;
  const startedAt = (isResumed && earlier.startedAt) || Date.now();
  const settleTelemetry = startStageTelemetry(ownerId, stage, modelId);

  const task: StageTask = {
    ordered: isOrdered && !isOfOtherAccount(earlier) ? earlier.taskId : undefined,
    startedAt,
    async order(submit) {
      signal.throwIfAborted();
      const taskId = await submit();
      await task.remember(taskId);
      return taskId;
    },
    remember: taskId => land(withoutStart(storeTask(taskId))),
    async collect(product) {
      try {
        return await untilAborted(signal, product);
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
    startedAt,
    // Also without a task, so that another device leaves the run to this one.
    ...(!isOrdered && { ...noTask, ...taskOwner() }),
  });
  const work = body(task);
  try {
    const output = await untilAborted(signal, work);
    await land({ status: 'done', fingerprint, error: null, ...noTask, output });
    settleTelemetry(true);
  } catch (error) {
    const text = signal.aborted ? stoppedText : maskSecrets(errorMessage(error));
    await land({ status: 'error', error: text });
    settleTelemetry(false);
    // What is being ordered at this moment is remembered before the stage can be started again.
    await work.catch(() => {});
  }
}

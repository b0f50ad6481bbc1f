import { untilAborted } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { isOfOtherAccount, type StoredTask, storeTask, taskOwner } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import type { Book } from '@/orders/createBook';
import type { OrderKind, OrderPlace } from '@/orders/records';
import type { OrderRun, Wish } from '@/orders/run';
import { orderBook } from '@/orders/services';
import { kouboInputs, kouboStageFingerprint } from '../model/fingerprint';
import type { KouboOutputs, KouboStageName, KouboState } from '../records';
import type { KouboOutcome } from './outcome';
import { startStageTelemetry } from './telemetry';

/** A stage's run, as given by the keeper of the production: a node of the canvas, or a job of the digital humans. */
export interface KouboRun {
  /** The node or the job. */
  place: OrderPlace;
  /** The production when the run began. */
  state: KouboState;
  /**
   * The studio was closed during an earlier run, which goes on: with what it has ordered, whatever was changed since.
   */
  isResumed?: boolean;
  signal: AbortSignal;
  /** Answers when a crash can't lose the outcome any more. Fails, and the stage too, when a product can't be kept. */
  land(outcome: KouboOutcome): Promise<void>;
  book?: Pick<Book, 'during'>;
}

/** The means by which a stage's body orders and pays. */
export interface StageTask {
  /** The task that was ordered for the same inputs, or by the run that goes on. */
  ordered?: string;
  /** When the run began, also if the studio was closed since. */
  startedAt: number;
  /** Who pays. */
  accountId?: string;
  /** Orders the stage's product, and names its task in the production. An earlier order is brought home instead. */
  order<Made, Product>(
    kind: OrderKind<string, Made, Product>,
    send: Wish<string, Made>['send'],
  ): Promise<Product>;
  /** Orders something beside the stage's product. */
  orderPart: OrderRun['order'];
  /** Brings home something that was ordered beside the product, and orders nothing. */
  collectPart: OrderRun['collect'];
  /** For files that a further run would need, if this one should fail after all. */
  whenDone(tidy: () => Promise<void>): void;
}

const noTask = { taskId: null, accountId: null, originDeviceId: null };

export const stoppedText = '已停止生成。已提交的部分会保留，再次生成时先取回，不会重复扣费。';

const withoutStart = ({ startedAt: _startedAt, ...task }: StoredTask) => task;

/** Runs one stage and writes down how it went. Never fails: the failure stands in the stage. */
export async function runKouboStage<Name extends KouboStageName>(
  stage: Name,
  run: KouboRun,
  body: (task: StageTask) => Promise<KouboOutputs[Name]>,
  { modelId }: { modelId?: () => string | undefined } = {},
): Promise<void> {
  const { state, signal, place, isResumed = false, book = orderBook } = run;
  const land = (write: NonNullable<KouboOutcome<Name>['write']>) =>
    run.land({ stage, write: { ...write, updatedAt: Date.now() } } as KouboOutcome);
  const earlier = state.stages[stage];
  // A composition orders nothing: it goes on with what is there by now.
  const { fingerprint, inputs } =
    isResumed && stage !== 'final'
      ? earlier
      : { fingerprint: kouboStageFingerprint(state, stage), inputs: kouboInputs(state, stage) };
  const isOrdered = earlier.taskId !== undefined && earlier.fingerprint === fingerprint;
  const startedAt = (isResumed && earlier.startedAt) || Date.now();
  const settleTelemetry = startStageTelemetry(place.id, stage, modelId);

  const tidying: (() => Promise<void>)[] = [];
  const taskOf = (run: OrderRun): StageTask => ({
    ordered: isOrdered && !isOfOtherAccount(earlier) ? earlier.taskId : undefined,
    startedAt,
    accountId: run.accountId,
    order(kind, send) {
      const known = isOrdered && !isOfOtherAccount(earlier) ? earlier.taskId : undefined;
      return run.order(kind, {
        wish: fingerprint,
        known,
        send: payment =>
          send({
            ...payment,
            async accepted(taskId) {
              await payment.accepted(taskId);
              await land(withoutStart(storeTask(taskId, run.accountId)));
            },
          }),
      });
    },
    orderPart: (kind, wish) => run.order(kind, { ...wish, wish: `${fingerprint} ${wish.wish}` }),
    collectPart: run.collect,
    whenDone: tidy => tidying.push(tidy),
  });

  await land({
    status: 'running',
    fingerprint,
    inputs,
    error: null,
    startedAt,
    // The owner is noted even without a task, so that another device leaves the run to this one.
    ...(!isOrdered && { ...noTask, ...taskOwner() }),
  });
  try {
    await book.during({ ...place, part: stage }, { signal, isResumed }, async orders => {
      const product = await untilAborted(signal, body(taskOf(orders)));
      const output = { ...product, madeFrom: inputs };
      await land({ status: 'done', fingerprint, inputs: null, error: null, ...noTask, output });
    });
    settleTelemetry(true);
    await Promise.allSettled(tidying.map(tidy => tidy()));
  } catch (error) {
    const text = signal.aborted ? stoppedText : maskSecrets(errorMessage(error));
    await land({ status: 'error', inputs: null, error: text, ...(hasTaskFailed(error) && noTask) });
    settleTelemetry(false);
  }
}

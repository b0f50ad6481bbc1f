import { wait, withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import type { DrawnPicture } from '@/generation/panels/drawPicture';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import type { Book } from '@/orders/createBook';
import type { OrderKind, OrderPayment, OrderPlace } from '@/orders/records';
import { orderBook } from '@/orders/services';
import { withJobLock } from '@/storage/jobLock';
import { readableFailure } from '../readableFailure';
import {
  isOpenCell,
  type PortraitBatch,
  type PortraitCell,
  type PortraitRequest,
  type PortraitTask,
  type StartOutcome,
} from '../records';
import type { AvatarStudioStore } from '../store/studioStore';
import { inRestyleOrder } from '../vocabulary/vocabulary';
import type { PortraitOrder } from './drawPortrait';
import { composePortraitPrompt } from './prompt';
import { requestOfBatch } from './requests';

const log = createLog('studioStore');

export const referenceRefused = '参考图要用公网地址（http/https），请重新选择一张。';
export const restyleBusy = '这个数字人正在换造型，请等这一批完成后再试。';
const ofOtherAccount = '登录提交任务的账号后继续生成。';

export const rehostTimeoutMs = 120_000;

interface PortraitServices {
  collect: NonNullable<PortraitKind['collect']>;
  /** Answers the lasting, public address of a copy. */
  rehost(address: string): Promise<string>;
  /** Keeps a picture on this device when it has no address of its own. */
  keepLocally(address: string): Promise<string>;
}

export type PortraitKind = OrderKind<PortraitTask, DrawnPicture, PortraitCell>;

/** A portrait, as it stands in its batch. */
export const portraitKind = ({ collect, rehost, keepLocally }: PortraitServices): PortraitKind => ({
  name: 'avatars.portrait',
  collect,
  async keep({ url }) {
    try {
      const hosted = await withTimeout(rehost(url), rehostTimeoutMs, '转存超时，请重试');
      if (isWebAddress(hosted)) return { url: hosted };
      throw new Error('转存结果不是公网地址');
    } catch (error) {
      log.warn('转存失败，使用时再上传', error);
      return { url: await keepLocally(url), isUnhosted: true };
    }
  },
});

export interface PortraitDeps {
  store: Pick<
    AvatarStudioStore,
    'begin' | 'fill' | 'settle' | 'isRestyling' | 'batch' | 'batches' | 'isRunning' | 'reopen' | 'reread'
  >;
  kind: PortraitKind;
  /** Orders one picture. Models that work on tasks tell theirs. */
  send(payment: OrderPayment<PortraitTask>, order: PortraitOrder): Promise<DrawnPicture>;
  book?: Pick<Book, 'during'>;
  lock?: typeof withJobLock;
}

const lockOf = (batchId: string) => `portraits:${batchId}`;

export const placeOfPortrait = (batchId: string, index: number): OrderPlace => ({
  id: batchId,
  part: `${index}`,
});

function orderOf({ params, refUrl, ...request }: PortraitRequest): PortraitOrder {
  return {
    model: params.model,
    prompt: composePortraitPrompt({ ...request, params, refUrl }),
    aspectRatio: params.ratio,
    ...(params.resolution && { imageSize: params.resolution }),
    ...(refUrl && { referenceImages: [refUrl] }),
  };
}

/**
 * How long the user waits for an answer that comes with its request. The picture lands all the same. A task has an end of
 * its own.
 */
const longestAnswerMs = 360_000;
const isLate = '生成超时。画好后仍会出现在这里。';

/** Brings one picture of a batch to its place. Never fails: what went wrong stands there. */
async function fillCell(
  batch: PortraitBatch,
  index: number,
  deps: PortraitDeps,
  isResumed = false,
): Promise<void> {
  const waiting = new AbortController();
  const stopWaiting = () => waiting.abort();
  if (batch.images[index]?.task) stopWaiting();
  const drawn = draw(batch, index, deps, isResumed, stopWaiting).finally(stopWaiting);
  const limit = wait(longestAnswerMs, waiting.signal).then(
    () => deps.store.fill(batch.id, index, { error: isLate }),
    () => drawn,
  );
  await Promise.race([drawn, limit]);
}

async function draw(
  batch: PortraitBatch,
  index: number,
  { store, kind, send, book = orderBook }: PortraitDeps,
  isResumed: boolean,
  onTask: () => void,
): Promise<void> {
  const fill = (cell: PortraitCell) => store.fill(batch.id, index, cell);
  try {
    await book.during(placeOfPortrait(batch.id, index), { isResumed }, async run =>
      fill(
        await run.order(kind, {
          wish: 'portrait',
          known: batch.images[index]?.task,
          send: payment =>
            send(
              {
                ...payment,
                async accepted(task) {
                  onTask();
                  await payment.accepted(task);
                  await fill({ task });
                },
              },
              orderOf(requestOfBatch(batch)),
            ),
        }),
      ),
    );
  } catch (error) {
    const task = hasTaskFailed(error) ? undefined : store.batch(batch.id)?.images[index]?.task;
    await fill({ error: readableFailure(error), ...(task && { task }) });
  }
}

/** Draws the portraits of a request side by side. Answers at once; they arrive in the store. */
export function startPortraitBatch(request: PortraitRequest, deps: PortraitDeps): StartOutcome {
  const { store, lock = withJobLock } = deps;
  const { kind, description, params, refUrl, sourceAvatarId } = request;
  if (refUrl && !isWebAddress(refUrl)) return { ok: false, message: referenceRefused };
  if (sourceAvatarId && store.isRestyling(sourceAvatarId)) return { ok: false, message: restyleBusy };

  const kinds = inRestyleOrder(request.restyleKinds ?? []);
  const batch = store.begin({
    kind,
    prompt: description.trim(),
    params,
    images: Array.from({ length: params.count }, () => ({})),
    ...(refUrl && { refUrl }),
    ...(sourceAvatarId && { sourceAvatarId }),
    ...(kinds.length > 0 && { restyleKinds: kinds }),
  });
  void lock(lockOf(batch.id), async () => {
    await Promise.all(batch.images.map((_, index) => fillCell(batch, index, deps)));
    await store.settle(batch.id);
  });
  return { ok: true, batchId: batch.id };
}

async function takeUpCell(batch: PortraitBatch, index: number, deps: PortraitDeps) {
  const { task } = batch.images[index] ?? {};
  if (task && isOfOtherAccount(task))
    return deps.store.fill(batch.id, index, { task, error: ofOtherAccount });
  await deps.store.fill(batch.id, index, task ? { task } : {});
  return fillCell(batch, index, deps, true);
}

/**
 * Goes on with the batches that an earlier page has left, or that wait for their account. One that another window draws
 * is waited for.
 */
export async function resumePortraits(deps: PortraitDeps): Promise<void> {
  const { store, lock = withJobLock } = deps;
  const left = store.batches().filter(({ id, images }) => !store.isRunning(id) && images.some(isOpenCell));
  await Promise.all(
    left.map(async ({ id }) => {
      store.reopen(id);
      await lock(lockOf(id), async () => {
        const batch = await store.reread(id);
        await Promise.all(
          (batch?.images ?? []).map(
            (cell, index) => batch && isOpenCell(cell) && takeUpCell(batch, index, deps),
          ),
        );
      });
      await store.settle(id);
    }),
  );
}

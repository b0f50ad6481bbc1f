import { withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/models/media/loadMedia';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { withJobLock } from '@/storage/jobLock';
import { readableFailure } from '../readableFailure';
import {
  isOpenCell,
  type PortraitCell,
  type PortraitRequest,
  type PortraitTask,
  type StartOutcome,
} from '../records';
import type { AvatarStudioStore } from '../store/studioStore';
import { inRestyleOrder } from '../vocabulary/vocabulary';
import type { PortraitCallbacks, PortraitOrder } from './drawPortrait';
import { composePortraitPrompt } from './prompt';

const log = createLog('studioStore');

export const referenceRefused = '参考图要用公网地址（http/https），请重新选择一张。';
export const restyleBusy = '这个数字人正在换造型，请等这一批完成后再试。';
/** Results of older tasks may be gone. */
const keptMs = 7 * 24 * 60 * 60 * 1000;
const interrupted = '软件关闭时还没生成完，请重试。';
const ofOtherAccount = '登录下单的账号后继续生成。';

export const rehostTimeoutMs = 120_000;

export interface PortraitDeps {
  store: Pick<
    AvatarStudioStore,
    'begin' | 'fill' | 'settle' | 'isRestyling' | 'batch' | 'batches' | 'isRunning' | 'reopen' | 'reread'
  >;
  /** Draws one picture and answers where it lies. */
  generate(order: PortraitOrder, callbacks: PortraitCallbacks): Promise<string>;
  /** Waits for a picture that was ordered before. */
  collect(task: PortraitTask): Promise<string>;
  /** Answers the lasting, public address of a copy. */
  rehost(address: string): Promise<string>;
  /** Keeps a picture on this device when it has no address of its own. */
  keepLocally(address: string): Promise<string>;
  lock?: typeof withJobLock;
}

const lockOf = (batchId: string) => `portraits:${batchId}`;

/** A paid picture is kept, also when it can't be uploaded now: then that is done when it is used. */
async function keepPicture(
  url: string,
  { rehost, keepLocally }: PortraitDeps,
  onLate: (cell: PortraitCell) => void,
): Promise<PortraitCell> {
  try {
    const hosted = await withTimeout(rehost(url), rehostTimeoutMs, '转存超时，请重试', address =>
      onLate({ url: address }),
    );
    if (isWebAddress(hosted)) return { url: hosted };
    throw new Error('转存结果不是公网地址');
  } catch (error) {
    log.warn('转存失败，使用时再上传', error);
    // The gateway's address may end before the picture is used.
    const kept = await keepLocally(url).catch(failure => {
      if (isWebAddress(url)) return url;
      throw failure;
    });
    return { url: kept, isUnhosted: true };
  }
}

/** Brings one picture of a batch to its place. Never fails: what went wrong stands there. */
async function fillCell(
  batchId: string,
  index: number,
  deps: PortraitDeps,
  draw: (callbacks: PortraitCallbacks) => Promise<string>,
): Promise<void> {
  const { store } = deps;
  const fill = (cell: PortraitCell) => store.fill(batchId, index, cell);
  const keep = async (url: string) => fill(await keepPicture(url, deps, fill));
  try {
    await keep(
      await draw({ onTask: task => void fill({ task }), onLate: url => void keep(url).catch(() => {}) }),
    );
  } catch (error) {
    const task = hasTaskFailed(error) ? undefined : store.batch(batchId)?.images[index]?.task;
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
  const { id } = store.begin({
    kind,
    prompt: description.trim(),
    params,
    images: Array.from({ length: params.count }, () => ({})),
    ...(refUrl && { refUrl }),
    ...(sourceAvatarId && { sourceAvatarId }),
    ...(kinds.length > 0 && { restyleKinds: kinds }),
  });
  const order: PortraitOrder = {
    model: params.model,
    prompt: composePortraitPrompt({ ...request, restyleKinds: kinds }),
    aspectRatio: params.ratio,
    ...(params.resolution && { imageSize: params.resolution }),
    ...(refUrl && { referenceImages: [refUrl] }),
  };
  const draw = (callbacks: PortraitCallbacks) => deps.generate(order, callbacks);
  void lock(lockOf(id), async () => {
    await Promise.all(Array.from({ length: params.count }, (_, index) => fillCell(id, index, deps, draw)));
    await store.settle(id);
  });
  return { ok: true, batchId: id };
}

async function takeUpCell(
  batchId: string,
  index: number,
  { task, error = interrupted }: PortraitCell,
  deps: PortraitDeps,
) {
  if (!task || Date.now() - task.startedAt > keptMs) return deps.store.fill(batchId, index, { error });
  if (isOfOtherAccount(task)) return deps.store.fill(batchId, index, { task, error: ofOtherAccount });
  await deps.store.fill(batchId, index, { task });
  return fillCell(batchId, index, deps, () => deps.collect(task));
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
        const { images = [] } = (await store.reread(id)) ?? {};
        await Promise.all(images.map((cell, index) => isOpenCell(cell) && takeUpCell(id, index, cell, deps)));
      });
      await store.settle(id);
    }),
  );
}

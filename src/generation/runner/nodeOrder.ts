import { withTimeout } from '@/common/async';
import { canonicalJson } from '@/common/canonicalJson';
import { fnv1a } from '@/common/fnv1a';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { OnProgress } from '@/models/contract/generationParams';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { missingKeyText } from '@/models/transport/errors';
import { neverSent } from '@/models/transport/paidOrder';
import { isTransientFailure } from '@/models/transport/retry';
import type { OrderKind, OrderPlace } from '@/orders/records';
import { mediumKey } from '@/storage/media/mediumKey';
import { collectTask } from '../families/collectTask';
import { requestParams } from '../launch/dispatch/requestParams';
import { settingsOfRecord } from '../launch/modeParams';
import type { GenerationTaskState } from '../records';
import type { DispatchRequest, RunResult } from './dispatchContract';
import { accessForTask, isPaidWithOwnKey } from './modelAccess';
import { resolveActualResultId } from './resultIds';
import { runKind } from './runNodes';

const markOfKey = (task: GenerationTaskState) =>
  isPaidWithOwnKey(task) ? (fnv1a(accessForTask(task).apiKey) >>> 0).toString(36) : undefined;

/** Marks a task with its key, for the book: with another account's key, the service doesn't know the task. */
export const withKeyMark = (task: GenerationTaskState): GenerationTaskState => ({
  ...task,
  keyMark: markOfKey(task),
});

const otherKeyText =
  '这个任务由另一个 API Key 提交，用当前的 API Key 暂时无法取回。请在设置中换回那个 API Key，或稍后重试，不会重复扣费';

/** The time after which another key's task counts as unknown: some polls would wait for the service to learn of it. */
const otherKeyMs = 2 * 60_000;

/** An account may have several keys, and gets new ones: only the service knows whether this one sees the task. */
const withOtherKey = (result: Promise<RunResult>): Promise<RunResult> =>
  withTimeout(result, otherKeyMs, otherKeyText).catch(error => {
    throw isTransientFailure(error) || hasTaskFailed(error) ? error : new Error(otherKeyText);
  });

/** Asks for what was ordered, with the key that there is now. */
export async function collectOrdered(
  { keyMark, ...task }: GenerationTaskState,
  run: { prompt: string; onProgress?: OnProgress },
): Promise<RunResult> {
  const access = accessForTask(task);
  if (!access.apiKey) throw new Error(missingKeyText);
  const result = collectTask(task.pollType, { ...task, ...access, ...run });
  return keyMark && keyMark !== markOfKey(task) ? withOtherKey(result) : result;
}

/**
 * The order of a node's run. Its media show by their links first, and are stored from there. `onAsked` hears which task
 * is asked for.
 */
export const nodeOrder = (
  prompt: string,
  onProgress: OnProgress,
  onAsked: (task: GenerationTaskState) => void = () => {},
): OrderKind<GenerationTaskState, RunResult> => ({
  name: runKind,
  isOnePerPlace: true,
  async collect(task) {
    const { keyMark: _, ...own } = task;
    onAsked(own);
    return collectOrdered(task, { prompt, onProgress });
  },
});

/** The slots of a node are ordered apart. */
export const placeOfResult = (projectId: string | undefined, resultId: string): OrderPlace => ({
  projectId,
  id: resolveActualResultId(resultId),
  part: resultId,
});

/** Who carries an order out, and under which name, is no part of what is wanted. */
const anyRoute = {
  resultId: '',
  actualResultId: '',
  routedProvider: 'parlo',
  effectiveImageApiKey: '',
  effectiveImageApiEndpoint: '',
  currentApiKey: '',
  currentApiEndpoint: '',
  order: neverSent,
} as const;

/** A fingerprint of a request. The same request has the same one, and so is the same order. */
export function wishOf(
  wanted: Pick<DispatchRequest, 'data' | 'mode' | 'taskType' | 'batchImageCount' | 'apiImages'>,
): string {
  const { data, batchImageCount } = wanted;
  const request = { ...wanted, ...anyRoute, routedApiModelId: data.apiModel };
  // Defaults may be others by the time that it is wanted again, and the switch only repeats that there are films.
  const { klingReferenceVideoEnabled: _, ...chosen } = settingsOfRecord(data);
  const params = requestParams(request, chosen as GenerationConfig);
  const asFetched = (_: string, value: unknown) => (typeof value === 'string' ? mediumKey(value) : value);
  // A picture whose node has got another name since is still the same.
  const wish = [{ ...params, referenceNames: undefined }, batchImageCount];
  const stored: unknown = JSON.parse(JSON.stringify(wish, asFetched));
  return (fnv1a(canonicalJson(stored)) >>> 0).toString(36);
}

import { canonicalJson } from '@/common/canonicalJson';
import { fnv1a } from '@/common/fnv1a';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { OnProgress } from '@/models/contract/generationParams';
import { missingKeyText } from '@/models/transport/errors';
import { neverSent } from '@/models/transport/paidOrder';
import type { OrderKind, OrderPlace } from '@/orders/records';
import { collectTask } from '../families/collectTask';
import { requestParams } from '../launch/dispatch/requestParams';
import { settingsOfRecord } from '../launch/modeParams';
import type { GenerationTaskState } from '../records';
import { mediumKey } from '../results/samePicture';
import type { DispatchRequest, RunResult } from './dispatchContract';
import { accessForTask, isPaidWithOwnKey } from './modelAccess';
import { resolveActualResultId } from './resultIds';
import { runKind } from './runNodes';

const markOfKey = (task: GenerationTaskState) =>
  isPaidWithOwnKey(task) ? (fnv1a(accessForTask(task).apiKey) >>> 0).toString(36) : undefined;

/** As the book keeps it. To the key of another account at the same service, the task wouldn't exist. */
export const withKeyMark = (task: GenerationTaskState): GenerationTaskState => ({
  ...task,
  keyMark: markOfKey(task),
});

const otherKeyText = '这个任务是用另一个密钥下单的。请在设置中换回那个密钥，再取回结果，不会重复扣费';

/**
 * What a run of a node has ordered. Its media are shown by their links first, and stored from there.
 * `onAsked` hears which task is asked for.
 */
export const nodeOrder = (
  prompt: string,
  onProgress: OnProgress,
  onAsked: (task: GenerationTaskState) => void = () => {},
): OrderKind<GenerationTaskState, RunResult> => ({
  name: runKind,
  isOnePerPlace: true,
  async collect({ keyMark, ...task }) {
    onAsked(task);
    const access = accessForTask(task);
    if (!access.apiKey) throw new Error(missingKeyText);
    if (keyMark && keyMark !== markOfKey(task)) throw new Error(otherKeyText);
    return collectTask(task.pollType, { ...task, ...access, prompt, onProgress });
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

/** The same for the same request: then it is the same order. */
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

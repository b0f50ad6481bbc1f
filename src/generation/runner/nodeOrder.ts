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
import { accessForTask } from './modelAccess';
import { resolveActualResultId } from './resultIds';
import { runKind } from './runNodes';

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
  async collect(task) {
    onAsked(task);
    const access = accessForTask(task);
    if (!access.apiKey) throw new Error(missingKeyText);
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

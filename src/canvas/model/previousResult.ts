import { hasSeveralImages } from './nodeContent';
import { fieldsOf, primaryMediaFields } from './nodeFields';
import type { CanvasNodeData } from './records';
import { clearedErrorFields } from './runFields';

type Fields = Readonly<Record<string, unknown>>;

/** Fields that describe the run, not its result. */
const runFields = new Set([
  ...fieldsOf('working', 'order', 'error'),
  ...['status', 'progress', 'loadingStartedAt', 'draftPrompt'],
]);

/** Fields that a run writes when its result arrives. */
const writtenFields = [
  ...primaryMediaFields,
  'images',
  'selectedImageIndex',
  'thumbnail',
  'modelName',
  'lowCostFallbackReason',
];

const failedRerun = '重新生成失败，已保留原结果：';

/** What a node says that has no new result, and why. */
export const keptResult = (reason: string) => ({
  status: 'success',
  errorMessage: `${failedRerun}${reason}`,
});

/** A node's result before its run in place, with the recipe of it. Fields that the node didn't have are null. */
export function previousResultOf(before: CanvasNodeData, rerun: CanvasNodeData): Fields {
  const fields = [...new Set([...Object.keys(before), ...Object.keys(rerun)])];
  const changed = fields.filter(field => !runFields.has(field) && before[field] !== rerun[field]);
  const kept = [...writtenFields, ...changed].map(field => [field, before[field] ?? null]);
  return { ...Object.fromEntries(kept), ranAt: before.loadingStartedAt };
}

/** Of several pictures, the user may have chosen one already. They stay, and the new one shows. */
function joinPictures(data: CanvasNodeData, previous: CanvasNodeData, patch: Fields): Fields {
  const { images = [] } = previous;
  if (!hasSeveralImages(previous)) return patch;
  if (patch.image)
    return {
      ...patch,
      image: undefined,
      images: [...images, patch.image],
      selectedImageIndex: images.length,
    };
  // Several new ones have their places already.
  return data.images ? { images: [...data.images, ...images], ...patch } : patch;
}

/**
 * Completes a run's patch for a node that has kept its previous result: the kept one goes when its successor has
 * arrived, and comes back when the run has failed for good. The words and settings of the failed run then stay in the
 * node's card.
 */
export function settlePreviousResult(data: CanvasNodeData | undefined, patch: Fields): Fields {
  const previous = data?.previousResult;
  if (!previous) return patch;
  if (patch.status === 'success') {
    // Until each of several orders has ended, the places tell how many there are.
    const { slotsPending } = { ...data, ...patch };
    return slotsPending ? patch : { ...joinPictures(data, previous, patch), previousResult: undefined };
  }
  if (patch.status !== 'error' || patch.timeoutReconnectable) return patch;
  const { ranAt = 0, ...result } = previous;
  const restored = Object.entries(result).map(([field, value]) => [field, value ?? undefined]);
  const { workbenchParams } = data;
  const isChosenSince = Number(workbenchParams?.at) > Number(ranAt);
  const wish = data.originalPrompt;
  return {
    ...patch,
    ...Object.fromEntries(restored),
    ...(isChosenSince && { workbenchParams: { ...workbenchParams, at: Date.now() } }),
    draftPrompt: data.draftPrompt ?? (wish === previous.originalPrompt ? undefined : wish),
    previousResult: undefined,
    progress: 100,
    ...keptResult(String(patch.errorMessage ?? '生成失败')),
  };
}

/**
 * A node's data as if its run in place ended now: with the pictures that have arrived, or else as they were before; nothing
 * for a node without such a run.
 */
export function withoutRerun(data: CanvasNodeData): Partial<CanvasNodeData> | undefined {
  const end = { status: data.status === 'success' ? 'success' : 'error', slotsPending: undefined };
  return data.previousResult && { ...settlePreviousResult(data, end), ...clearedErrorFields };
}

/** Why a node shows its previous result, and not the one that was asked for last. */
export const rerunFailureOf = ({ status, errorMessage }: CanvasNodeData): string | undefined =>
  status === 'success' && errorMessage?.startsWith(failedRerun)
    ? errorMessage.slice(failedRerun.length)
    : undefined;

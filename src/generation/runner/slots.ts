import type { CanvasNodeData } from '@/canvas/model/records';
import { clearedErrorFields, partlyMade } from '@/canvas/model/runFields';
import { describeUnknownOutcome, mayBeCharged } from '@/models/transport/failure';
import type { NodePatch } from '../records';
import { buildNodeErrorState } from '../results/errors';
import { isVirtualResultId } from './resultIds';

export interface SubtaskResult {
  index: number;
  /** Absent when the slot has failed. */
  url?: string;
  error?: unknown;
}

/** The slots whose task is stored and may still bring a picture. */
export const openSlotsOf = ({ generationTasks = {} }: CanvasNodeData): string[] =>
  Object.keys(generationTasks).filter(isVirtualResultId);

const openText = (open: number) => (open > 0 ? `，还有 ${open} 张已提交，可再次取回` : '');

/** The fate of missing pictures that nobody can tell, for `describeShortage`. */
export const unknownFate = '不确定是否已扣费。请先查看消费记录，再重试。';

/** Warns the user about missing pictures before he pays again; nothing when none is missing. */
export function describeShortage(made: number, count: number, open: number, fate: string) {
  if (made >= count) return undefined;
  const missing = fate && `，缺的 ${count - made} 张${fate}`;
  return `${partlyMade}:生成了 ${made}/${count} 张图片${openText(open) || missing}`;
}

/** The picture that a node shows: the one that the user has chosen among those that are there, or else the first. */
export const shownSlot = (made: readonly number[], { selectedImageIndex = 0 }: CanvasNodeData): number =>
  made.includes(selectedImageIndex) ? selectedImageIndex : Math.min(...made);

/** The last word on a node whose images were made one by one. While a slot's task is open, all places stay. */
export function aggregateSubtaskResults(
  results: readonly SubtaskResult[],
  count: number,
  data: CanvasNodeData = {},
): NodePatch {
  const open = openSlotsOf(data).length;
  const made = results.filter(({ url }) => url).map(({ index }) => index);
  const errors = results.map(({ error }) => error).filter(Boolean);
  const isUnknown = errors.some(mayBeCharged);
  const text = '所有图片生成失败';
  const state = buildNodeErrorState(errors[0] ?? text);
  const waits = { slotsPending: open > 0 || undefined, timeoutReconnectable: open > 0 || undefined };
  if (made.length > 0) {
    const fate = isUnknown ? unknownFate : errors[0] ? `：${state.errorMessage}` : '';
    return {
      ...clearedErrorFields,
      status: 'success',
      progress: 100,
      selectedImageIndex: shownSlot(made, data),
      errorMessage: describeShortage(made.length, count, open, fate),
      ...waits,
    };
  }
  // An empty account is told by its reason, which also brings the way to top up.
  const settled = isUnknown ? describeUnknownOutcome(text) : state.errorMessage;
  return {
    ...state,
    selectedImageIndex: 0,
    errorMessage: open > 0 ? text + openText(open) : settled,
    ...waits,
  };
}

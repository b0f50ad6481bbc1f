import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import type { NodePatch } from '../records';

const minutes = 60_000;

/** Longer than any poll with its uploads: a node that is given up while its run still lives can't be reconnected. */
const defaultBudgets: Record<NodeMode, number> = {
  IMAGE: 45 * minutes,
  VIDEO: 80 * minutes,
  AUDIO: 45 * minutes,
  TEXT: 20 * minutes,
};

export const isValidTime = (ms: unknown): ms is number =>
  typeof ms === 'number' && Number.isFinite(ms) && ms > 0;

/** The time that a node may load before the watchdog gives it up. */
export function loadingBudgetFor(mode: NodeMode | undefined, ownBudgetMs?: number): number {
  return isValidTime(ownBudgetMs) ? ownBudgetMs : (defaultBudgets[mode ?? 'IMAGE'] ?? defaultBudgets.IMAGE);
}

/** A node that starts, or starts again. */
export const freshLoadingState = (now: number): NodePatch => ({
  status: 'loading',
  progress: 0,
  loadingStartedAt: now,
  remoteGenerating: undefined,
  ...clearedErrorFields,
});

/** A node whose run goes on. One that shows its first image already is not turned back by its later slots. */
export function stillLoadingState(data: CanvasNodeData | undefined, now: number): NodePatch {
  if (data?.slotsPending && data.status === 'success') return {};
  return freshLoadingState(isValidTime(data?.loadingStartedAt) ? data.loadingStartedAt : now);
}

import type { KouboStage } from '../../../koubo/records';

/**
 * Whether a stage has paid for something that hasn't arrived. A finished long film keeps its pieces, which are no order any
 * more.
 */
export function hasOrdered({ status, taskId, segments }: KouboStage): boolean {
  const pieces = status === 'error' ? (segments?.segments ?? []) : [];
  return Boolean(taskId) || pieces.some(piece => piece.taskId || piece.videoUrl);
}

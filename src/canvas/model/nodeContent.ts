import type { CanvasNodeData } from './records';

export function isUsableText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** Whether a node holds a result. */
export function hasNodeContent(data: CanvasNodeData): boolean {
  if (data.image || data.images?.some(Boolean) || data.video || data.audio || data.depthVideo) return true;
  const isFinishedText =
    data.mode === 'TEXT' && !data.configNode && data.status !== 'error' && data.status !== 'loading';
  return isFinishedText && isUsableText(data.prompt);
}

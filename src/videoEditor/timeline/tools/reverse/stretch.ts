/** The part of a source that is being reversed. */
export interface Stretch {
  startSeconds: number;
  endSeconds: number;
  signal: AbortSignal;
}

export function stopIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new DOMException('已取消', 'AbortError');
}

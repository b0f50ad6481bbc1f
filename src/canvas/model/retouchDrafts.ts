import type { CanvasNode } from './records';

/** A retouch result that the user hasn't put onto the canvas. No list of the canvas's nodes shows it. */
export function isHiddenRetouchDraft({ hidden, data }: CanvasNode): boolean {
  return Boolean(hidden && data.retouchDraftOf);
}

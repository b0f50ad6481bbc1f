import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';

const margin = 16;
/** The collapsed console and the canvas's own bar stand at the lower edge. */
const lowerMargin = 72;
const panMs = 200;

const shiftInto = (start: number, end: number, least: number, most: number) =>
  Math.max(least - start, Math.min(0, most - end));

/** Pans the canvas just so far that the whole card shows. */
export function bringIntoView(card: HTMLElement | null): void {
  const [box, canvas] = [card?.getBoundingClientRect(), canvasViewport.element()?.getBoundingClientRect()];
  if (!box || !canvas) return;
  const right = shiftInto(box.left, box.right, canvas.left + margin, canvas.right - margin);
  const down = shiftInto(box.top, box.bottom, canvas.top + margin, canvas.bottom - lowerMargin);
  const { x, y, zoom } = canvasViewport.current();
  if (right !== 0 || down !== 0) canvasViewport.moveTo({ x: x + right, y: y + down, zoom }, panMs);
}

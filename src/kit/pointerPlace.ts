import { clampUnit } from '@/common/numbers';

type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** Where the pointer is in an element, in shares of its width and height. Beside the element they are below 0 or above 1. */
export function pointIn(element: Element, { clientX, clientY }: Pointer): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: (clientX - left) / (width || 1), y: (clientY - top) / (height || 1) };
}

/** The place in the element that is next to the pointer. */
export function pointInside(element: Element, pointer: Pointer): { x: number; y: number } {
  const { x, y } = pointIn(element, pointer);
  return { x: clampUnit(x), y: clampUnit(y) };
}

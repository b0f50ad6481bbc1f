import type { Point, Size } from '@/canvas/model/records';
import { clamp } from '@/storage/media/pixels/geometry';

export interface Frame {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Where the whole picture lies, in the node's own units: the node shows as much of it as fills its body. */
export function pictureFrame(node: Size, picture: Size = node): Frame {
  const scale = Math.max(node.width / picture.width, node.height / picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale];
  return { left: (node.width - width) / 2, top: (node.height - height) / 2, width, height };
}

/** The place in the picture under the pointer, as fractions. */
export function pointIn(element: Element, { clientX, clientY }: { clientX: number; clientY: number }): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: clamp((clientX - left) / width, 0, 1), y: clamp((clientY - top) / height, 0, 1) };
}

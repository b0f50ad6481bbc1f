import type { Size } from '@/canvas/model/records';

export interface Frame {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The place of the whole picture in the node's units. The node's body shows only the part that fills it. */
export function pictureFrame(node: Size, picture: Size = node): Frame {
  const scale = Math.max(node.width / picture.width, node.height / picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale];
  return { left: (node.width - width) / 2, top: (node.height - height) / 2, width, height };
}

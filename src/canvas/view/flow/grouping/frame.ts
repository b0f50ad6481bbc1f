import type { Box } from '@/canvas/model/geometry';

/** The room between a group's frame and its members is the sum of both. */
export const groupEdgePadding = 40;
export const groupBorderInset = 10;

const headerHeight = 90;

export function frameAround({ x, y, width, height }: Box): Box {
  return {
    x: x - groupEdgePadding - groupBorderInset,
    y: y - headerHeight - groupBorderInset,
    width: width + 100,
    height: height + headerHeight + groupEdgePadding + 20,
  };
}

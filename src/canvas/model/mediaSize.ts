import { nodeDisplaySize } from './geometry';
import type { ContentNode, Size } from './records';

/** The size of a node that holds a sound, or is going to. */
export const soundNodeSize: Size = { width: 290, height: 140 };

const shortSide = 300;
const longestSide = 640;
const thinnestSide = 48;

/** Whole pixels, so that the same size always compares equal. */
export function normalizeMediaSize(width: number, height: number): Size {
  return { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) };
}

/**
 * The size of a node that shows a medium of so many pixels. Only the ratio counts: thumbnail, poster and original all
 * report their size, and the node must not change when one takes the other's place.
 */
export function fitMediaNodeSize(width: number, height: number): Size {
  const scale = Math.min(shortSide / Math.min(width, height), longestSide / Math.max(width, height));
  return normalizeMediaSize(Math.max(thinnestSide, width * scale), Math.max(thinnestSide, height * scale));
}

/**
 * The size for a result that has the shape of this node's medium; nothing while the node shows a grid. A result that
 * took its shape only once it is drawn would grow over its neighbours.
 */
export function sizeLikeMediumOf(node: ContentNode | undefined): Size | undefined {
  if (!node || node.data.isMultiImageExpanded) return undefined;
  const { width, height } = nodeDisplaySize(node);
  return fitMediaNodeSize(width, height);
}

interface Ordered {
  aspectRatio?: string;
  width?: unknown;
  height?: unknown;
}

/** The size for the result of a run that was told its shape; nothing where that is left to the model. */
export function sizeOrdered({ aspectRatio = '', width, height }: Ordered): Size | undefined {
  const given = [Number(width), Number(height)];
  const [across = 0, down = 0] = given.every(side => side > 0) ? given : aspectRatio.split(':').map(Number);
  return across > 0 && down > 0 ? fitMediaNodeSize(across, down) : undefined;
}

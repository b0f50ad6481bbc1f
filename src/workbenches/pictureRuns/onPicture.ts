import { hasSeveralImages, shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { isSamePicture, pictureKey } from '@/generation/results/samePicture';

/**
 * Whether what was prepared on the one belongs to the other. A layers node is drawn anew with each change of a layer, and is
 * one picture for the user.
 */
export const isSameOnNode = (
  data: CanvasNodeData | undefined,
  a: string | undefined,
  b: string | undefined,
): boolean => (isRecord(data?.layerStack) ? a !== undefined && b !== undefined : isSamePicture(a, b));

/** How a node's record names the picture that it belongs to. One that is no file yet would be stored with it. */
export function shownPicture(data: CanvasNodeData): string | undefined {
  const image = shownImageOf(data);
  return image?.startsWith('data:') ? undefined : image;
}

/** Finds what was prepared on the picture that a node shows: each of several has its own. Older records don't name theirs. */
export const liesOnShown =
  (data: CanvasNodeData) =>
  ({ picture }: { picture?: string }): boolean =>
    picture === undefined || isSameOnNode(data, picture, shownImageOf(data));

/** Tells the drafts for several pictures of a node apart: `${place of the node's drafts}${draftOfPicture(data, image)}`. */
export const draftOfPicture = (data: CanvasNodeData | undefined, image: string | undefined): string =>
  data && image && hasSeveralImages(data) ? `/${pictureKey(image)}` : '';

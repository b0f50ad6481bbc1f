import { hasSeveralImages, shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { isSamePicture, pictureKey } from '@/generation/results/samePicture';

/**
 * Whether two addresses mean the same picture of a node. A layers node's picture is drawn anew with each change, but is
 * the same picture for the user.
 */
export const isSameOnNode = (
  data: CanvasNodeData | undefined,
  a: string | undefined,
  b: string | undefined,
): boolean => (isRecord(data?.layerStack) ? a !== undefined && b !== undefined : isSamePicture(a, b));

/**
 * The address by which a node's records name their picture. Nothing for a picture that isn't a file yet, as its data
 * would be stored too.
 */
export function shownPicture(data: CanvasNodeData): string | undefined {
  const image = shownImageOf(data);
  return image?.startsWith('data:') ? undefined : image;
}

/**
 * Answers a test for records of the picture that a node shows, since each of several pictures has its own. Older
 * records don't name their picture.
 */
export const liesOnShown =
  (data: CanvasNodeData) =>
  ({ picture }: { picture?: string }): boolean =>
    picture === undefined || isSameOnNode(data, picture, shownImageOf(data));

/**
 * The ending that tells apart the drafts for a node's pictures: `${place of the node's drafts}${draftOfPicture(data,
 * image)}`.
 */
export const draftOfPicture = (data: CanvasNodeData | undefined, image: string | undefined): string =>
  data && image && hasSeveralImages(data) ? `/${pictureKey(image)}` : '';

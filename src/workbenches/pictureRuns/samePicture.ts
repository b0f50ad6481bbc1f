import { hasSeveralImages, shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { mediumKey } from '@/generation/results/mediaFiles';
import { mediaUrlKey, toDisplayMediaUrl } from '@/storage/media/displayUrl';

const keyOf = (address: string) => mediaUrlKey(mediumKey(toDisplayMediaUrl(address)));

/** Also where one address is a result's link, and the other the file that it has become. */
export const isSamePicture = (a: string | undefined, b: string | undefined): boolean =>
  a !== undefined && b !== undefined && keyOf(a) === keyOf(b);

/** How a node's record names the picture that it belongs to. One that is no file yet would be stored with it. */
export function shownPicture(data: CanvasNodeData): string | undefined {
  const image = shownImageOf(data);
  return image?.startsWith('data:') ? undefined : image;
}

/** Finds what was prepared on the picture that a node shows: each of several has its own. Older records don't name theirs. */
export const liesOnShown =
  (data: CanvasNodeData) =>
  ({ picture }: { picture?: string }): boolean =>
    picture === undefined || isSamePicture(picture, shownImageOf(data));

/** Tells the drafts for several pictures of a node apart: `${place of the node's drafts}${draftOfPicture(data, image)}`. */
export const draftOfPicture = (data: CanvasNodeData | undefined, image: string | undefined): string =>
  data && image && hasSeveralImages(data) ? `/${keyOf(image)}` : '';

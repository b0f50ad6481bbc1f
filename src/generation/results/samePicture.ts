import { canonicalAssetUrl } from '@/common/assetUrl';
import { mediaUrlKey, toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { mediumKey } from '@/storage/media/mediumKey';

/** A short name for a picture, the same as long as it is the same picture. */
export const pictureKey = (address: string): string => mediaUrlKey(mediumKey(toDisplayMediaUrl(address)));

/** Whether two addresses show the same picture, also where one is a result's link and the other its later file. */
export const isSamePicture = (a: string | undefined, b: string | undefined): boolean =>
  a !== undefined &&
  b !== undefined &&
  (a === b || canonicalAssetUrl(pictureKey(a)) === canonicalAssetUrl(pictureKey(b)));

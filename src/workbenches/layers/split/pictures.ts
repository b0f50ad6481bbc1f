import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';

/** Reads a picture of the stack as an encoded bitmap. */
export const readBitmap = async (address: string): Promise<Blob> =>
  toBitmap(await readAddressBlob(toDisplayMediaUrl(address), 'image/png'));

import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';

/** A picture of the stack as a bitmap's bytes. */
export const readBitmap = async (address: string): Promise<Blob> =>
  toBitmap(await readAddressBlob(toDisplayMediaUrl(address), 'image/png'));

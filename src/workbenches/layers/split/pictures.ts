import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { readPicture } from '@/storage/media/readPicture';

/** Reads a picture of the stack as an encoded bitmap. */
export const readBitmap = async (address: string): Promise<Blob> => toBitmap(await readPicture(address));

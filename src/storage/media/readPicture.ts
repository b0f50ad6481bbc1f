import { readAddressBlob } from './assetBytes';
import { toDisplayMediaUrl } from './displayUrl';

/** The file of a picture, by any address that a node may hold. */
export const readPicture = async (source: string | Blob): Promise<Blob> =>
  typeof source === 'string' ? readAddressBlob(toDisplayMediaUrl(source), 'image/png') : source;

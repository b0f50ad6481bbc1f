import type { MediaBytes } from '@/common/bridge/assetStoreApi';
import type { SavedMedia } from '@/common/bridge/mediaFileApi';
import { sha256Hex } from '@/common/contentHash';
import { errorMessage, failedAt } from '@/common/errors';
import { typeOfFile } from '@/common/imageType';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import { refuseForeignDocument } from '@/common/webPage';
import type { WebMediaContext } from '../context';
import { canBeIngested, fetchMediaBlob, ingestRemoteMedia } from '../requests/remoteMedia';
import { trimCache } from './readMedia';
import { type Medium, mediumOf, rowPrefixes, unknownType } from './rows';

async function keepBytes({ store, queue }: WebMediaContext, bytes: Blob, extension: string): Promise<Medium> {
  const type = await typeOfFile(bytes);
  // A server that doesn't know the type says no more than one that names none.
  const mime = type && type !== unknownType ? type : (mimeTypeForExtension(extension) ?? unknownType);
  const blob = bytes.slice(0, bytes.size, mime);
  const medium = mediumOf(await sha256Hex(blob), { blob, mime });
  try {
    await store.putBlob(medium.hash, blob, mime);
    await store.kvSet(rowPrefixes.extension + medium.hash, medium.ext);
    await queue.enqueue(medium);
  } catch (error) {
    // A medium that doesn't fit here may still reach the cloud, and then lives only there.
    if (!(await queue.sendNow(medium, blob).catch(() => false))) throw error;
    return medium;
  }
  await trimCache(store);
  return medium;
}

/** Stores the medium behind an address. One that the page can't load may still reach the cloud, and lives only there. */
async function keepAddress(context: WebMediaContext, address: string, extension: string): Promise<Medium> {
  let bytes: Blob;
  try {
    bytes = await fetchMediaBlob(address);
  } catch (first) {
    if (!canBeIngested(address)) throw first;
    const medium = await ingestRemoteMedia(address).catch(second => {
      throw failedAt(errorMessage(first), second);
    });
    await context.store.kvSet(rowPrefixes.extension + medium.hash, medium.ext);
    return medium;
  }
  await refuseForeignDocument(bytes);
  return keepBytes(context, bytes, extension);
}

/** Keeps bytes, or those behind an address, under their hash. The extension types bytes that have no type. */
export async function saveMedium(
  context: WebMediaContext,
  data: MediaBytes | string,
  extension: string,
): Promise<SavedMedia> {
  const { hash, size, mime } = await (typeof data === 'string'
    ? keepAddress(context, data, extension)
    : keepBytes(context, new Blob([data as BlobPart]), extension));
  return { path: hash, hash, size, mimeType: mime };
}

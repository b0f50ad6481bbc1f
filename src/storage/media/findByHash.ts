import type { StoredMediaKind } from '../assets/persistMedia';
import { resolveStorageRoot } from '../storageRoot';
import { platformMedia } from './platformMedia';

/** Where the storage root keeps each kind of medium. New files go into the first. */
export const mediaFolders = { image: ['images'], video: ['videos'], audio: ['audio', 'audios', 'assets'] };

/** The path of a file that was renamed, or whose address has expired. */
export async function findMediaByHash(hash: string, kind: StoredMediaKind): Promise<string | undefined> {
  const root = await resolveStorageRoot();
  for (const folder of root ? mediaFolders[kind] : []) {
    const found = await platformMedia().findFileByHash?.(root, folder, hash);
    if (found?.success) return found.path;
  }
  return undefined;
}

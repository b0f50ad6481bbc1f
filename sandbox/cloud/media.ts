/*
 * Gives an account's medium its key in the object storage, and finds it again by its hash.
 */
import { storagePrefixOf } from '@/common/storageCredential';
import type { SandboxContext } from '../context';
import { privateBucket } from '../storage/grants';

export const newPlace = (userId: number, hash: string, ext: string) => ({
  key: `${storagePrefixOf(String(userId))}media/${hash}.${ext}`,
  ext,
});

/** The place of an account's medium, if its bytes have arrived. */
export function findMedium(
  { cloud, objects }: Pick<SandboxContext, 'cloud' | 'objects'>,
  userId: number,
  hash: string,
) {
  // The record alone does not prove an upload, so the bucket is asked too.
  const place = cloud.of(userId).media[hash];
  return place && objects.has(`${privateBucket}/${place.key}`) ? place : undefined;
}

import type { CloudResult } from '@/common/bridge/adminApi';
import type { AccountIdentity } from '@/common/results';
import type { StorageCredential } from '@/common/storageCredential';
import { type ObjectStorage, ObjectStorageError, type OpenObjectStorage } from './cosStorage';
import { cloudFailure, type StorageApi } from './storageApi';

/**
 * Runs a piece of work on an account's objects. A failure of the object storage becomes an answer, with the HTTP status
 * in its code, by which the page decides whether to try again.
 */
export type WithAccountObjects = <Payload>(
  identity: AccountIdentity,
  work: (objects: ObjectStorage, credential: StorageCredential) => Promise<CloudResult<Payload>>,
) => Promise<CloudResult<Payload>>;

export function createAccountObjects(
  { getCredential, forgetCredential }: StorageApi,
  openObjectStorage: OpenObjectStorage,
): WithAccountObjects {
  return async (identity, work) => {
    const credential = await getCredential(identity);
    if (!credential.success) return credential;
    try {
      return await work(await openObjectStorage(credential.data), credential.data);
    } catch (error) {
      if (!(error instanceof ObjectStorageError)) throw error;
      const { status, message } = error;
      if (error.isRefusal) forgetCredential(identity);
      return cloudFailure(status ? `COS_${status}` : 'COS_UNREACHABLE', `云存储访问失败：${message}`);
    }
  };
}

import type { AdminApiRequest, CloudFailure, CloudResult } from '@/common/bridge/adminApi';
import { isRecord } from '@/common/isRecord';
import type { AccountIdentity } from '@/common/results';
import type { StorageCredential } from '@/common/storageCredential';

import { createCredentialCache } from './credentialCache';
import type { SignedAdminApi } from './signedAdminApi';

export const cloudFailure = (code: string, error: string): CloudFailure => ({ success: false, code, error });

export type StorageAnswer<Data> = CloudResult<{ data: Data }>;

type StorageRequest = Pick<AdminApiRequest, 'method' | 'path' | 'body'>;

/** The admin back end's side of the cloud store. */
export interface StorageApi {
  callStorageApi<Data = Record<string, unknown>>(
    identity: AccountIdentity,
    request: StorageRequest,
  ): Promise<StorageAnswer<Data>>;
  /** The account's access to the object storage, renewed before it runs out. */
  getCredential(identity: AccountIdentity): Promise<StorageAnswer<StorageCredential>>;
  /** For a credential that the object storage no longer takes. */
  forgetCredential(identity: AccountIdentity): void;
}

/** By token too: a login that has just been renewed must not wait for the old one's refusal. */
const loginOf = ({ apiId, authToken }: AccountIdentity) => `${apiId} ${authToken}`;

export function createStorageApi({
  signedAdminApiFetch,
  now,
}: Pick<SignedAdminApi, 'signedAdminApiFetch' | 'now'>): StorageApi {
  const credentials = createCredentialCache<StorageCredential>(now);

  async function callStorageApi<Data>(
    { identitySource, authToken, apiId }: AccountIdentity,
    request: StorageRequest,
  ): Promise<StorageAnswer<Data>> {
    const identity = { identitySource, authToken, apiId };
    const answer = await signedAdminApiFetch({ ...request, ...identity, timeoutMs: 60_000 });
    if (!answer.success) return cloudFailure(answer.code, answer.error);
    const envelope = isRecord(answer.data) ? answer.data : {};
    if (envelope.success === false || !envelope.data) {
      return cloudFailure(
        String(envelope.code || 'BAD_RESPONSE'),
        String(envelope.message || '云存储接口返回异常'),
      );
    }
    return { success: true, data: envelope.data as Data };
  }

  return {
    callStorageApi,
    getCredential: identity =>
      credentials.get(loginOf(identity), () =>
        callStorageApi(identity, { method: 'POST', path: '/api/storage/sts' }),
      ),
    forgetCredential: identity => credentials.forget(loginOf(identity)),
  };
}

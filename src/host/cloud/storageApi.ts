import { createSingleFlight } from '@/common/async';
import type { AdminApiRequest, CloudFailure, CloudResult } from '@/common/bridge/adminApi';
import type { AccountIdentity } from '@/common/results';
import type { StorageCredential } from '@/common/storageCredential';
import { isRecord } from '../gateway/gateway';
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

const marginSeconds = 60;

export function createStorageApi({
  signedAdminApiFetch,
}: Pick<SignedAdminApi, 'signedAdminApiFetch'>): StorageApi {
  const credentials = new Map<string, StorageCredential>();
  const requests = createSingleFlight<string, StorageAnswer<StorageCredential>>();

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
    async getCredential(identity) {
      const { apiId, authToken } = identity;
      const data = credentials.get(apiId);
      if (data && data.expiredTime - marginSeconds > Date.now() / 1000) return { success: true, data };
      // By token too: a login that has just been renewed must not wait for the old one's refusal.
      return requests.run(`${apiId} ${authToken}`, async () => {
        const answer = await callStorageApi<StorageCredential>(identity, {
          method: 'POST',
          path: '/api/storage/sts',
        });
        if (answer.success) credentials.set(apiId, answer.data);
        return answer;
      });
    },
    forgetCredential: ({ apiId }) => void credentials.delete(apiId),
  };
}

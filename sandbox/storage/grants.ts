import type { StorageCredential } from '@/common/storageCredential';
import type { SandboxRequest } from '../router';
import { secret } from '../site/state';
import { hasCosSignature } from './cosSignature';

/** Accounts keep their media and projects in it. */
export const privateBucket = 'practice-1250000000';
/** Anybody can read it: references lie there for the models. */
export const publicBucket = 'references-1250000000';

const grantSeconds = 3600;

/** The short-lived access that the back end grants, and what it opens. */
export function createStorageGrants(now: () => number) {
  const grants = new Map<string, StorageCredential>();

  /** Why the storage refuses a request for an object, or nothing. */
  function faultOf(request: SandboxRequest, bucket: string, key: string): string | undefined {
    const { query } = request;
    const grant = grants.get(query.get('q-ak') ?? '');
    if (!grant || grant.credentials.sessionToken !== query.get('x-cos-security-token')) {
      return 'InvalidAccessKeyId';
    }
    const [start = 0, end = 0] = (query.get('q-key-time') ?? '').split(';').map(Number);
    if (now() < start || now() > Math.min(end, grant.expiredTime)) return 'Request has expired';
    if (!hasCosSignature(request, key, grant.credentials.tmpSecretKey)) return 'SignatureDoesNotMatch';
    return grant.bucket === bucket && key.startsWith(grant.prefix) ? undefined : 'AccessDenied';
  }

  return {
    grant(bucket: string, prefix: string, origin: string): StorageCredential {
      const credential = {
        bucket,
        region: 'ap-practice',
        prefix,
        addressTemplate: `${origin}/storage/{Bucket}`,
        startTime: now(),
        expiredTime: now() + grantSeconds,
        credentials: { tmpSecretId: secret(), tmpSecretKey: secret(), sessionToken: secret() },
      };
      grants.set(credential.credentials.tmpSecretId, credential);
      return credential;
    },
    faultOf,
  };
}

export type StorageGrants = ReturnType<typeof createStorageGrants>;

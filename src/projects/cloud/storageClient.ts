/*
 * Talks to the cloud's project storage for one account and answers with a `ProjectStorageResult`.
 * JSON requests go through `call` and bodies through the host's media functions, both inside
 * `asOwner`, which supplies the identity. A push normally prepares a key, writes the body under it
 * and then commits it; at a site without that first step it sends everything in one request.
 */
import type { AdminApiRequest, CloudFailure } from '@/common/bridge/adminApi';
import { isRecord } from '@/common/isRecord';
import type { AccountIdentity } from '@/common/results';
import { ownerIdentity } from '@/platform/identity';
import { type HttpFacet, type MediaFacet, platformHost } from '@/platform/platformHost';
import type { ProjectsIndex } from '@/storage/projects/records';
import { type CloudProjectView, failure, isNotFound, type ProjectStorageResult } from './records';

export interface ProjectPush {
  /** The encoded project: JSON, as UTF-8. */
  json: Uint8Array;
  baseRev: number;
  name: string;
  thumbnailHash: string | null;
  /** Every medium that the body names. */
  hashes: readonly string[];
  /** Awaited when the body lies under this key and is not yet the project's. */
  beforeCommit(bodyKey: string): Promise<unknown>;
}

/**
 * What the client needs from outside. Each part can be replaced by itself, as the test does.
 */
interface Roads {
  adminApi: HttpFacet['adminApi'];
  media: Pick<MediaFacet, 'cloudProjectRead' | 'cloudProjectWrite'>;
  identity(): AccountIdentity;
}

const mostHashes = 20_000;
const indexPath = '/api/storage/store/projectsIndex';

/**
 * Encoding keeps an id within one path segment: 'a/b' becomes 'a%2Fb'.
 */
export const cloudProjectPath = (cloudId: string) => `/api/storage/projects/${encodeURIComponent(cloudId)}`;

/**
 * A code that isn't listed gives undefined, so `failure` falls back to status 0, which
 * `isNotFound` doesn't take for a missing project.
 */
const hostStatuses: Record<string, number> = {
  INVALID_PARAMS: 400,
  INTROSPECT_REJECTED: 401,
  PROJECT_BODY_TOO_LARGE: 413,
  BODY_CORRUPT: 422,
};

/** The host's failure as a status. Of the object storage's only "not found" is final: a fresh credential mends the others. */
const hostFailure = ({ code }: CloudFailure) => failure(code, code === 'COS_404' ? 404 : hostStatuses[code]);

export type ProjectStorageClient = ReturnType<typeof createProjectStorageClient>;

/** One account's projects in the cloud. Failures come as answers, not as exceptions. */
export function createProjectStorageClient(owner: string, overrides: Partial<Roads> = {}) {
  const {
    adminApi = platformHost.http.adminApi,
    media = platformHost.media,
    identity = ownerIdentity(owner),
  } = overrides;
  /** The site has no prepare step, and takes bodies inside the request. */
  let sendsWholeBodies = false;

  async function asOwner<Data>(
    work: (caller: AccountIdentity) => Promise<ProjectStorageResult<Data>>,
  ): Promise<ProjectStorageResult<Data>> {
    let caller: AccountIdentity;
    try {
      // Asked anew for each request and not kept, so a push that goes through three requests
      // checks the identity three times. When it throws, nothing is sent.
      caller = identity();
    } catch {
      return failure('NO_IDENTITY');
    }
    // `work` is async, so whatever it throws arrives here, and callers need only look at `ok`.
    return work(caller).catch(() => failure('NETWORK_ERROR'));
  }

  const call = <Data>(
    method: AdminApiRequest['method'],
    path: string,
    body: unknown = null,
    timeoutMs = 60_000,
  ) =>
    asOwner<Data>(async caller => {
      const answer = await adminApi({ method, path, body, ...caller, timeoutMs });
      const { httpStatus, retryAfterMs } = answer;
      if (!answer.success) return { ...failure(answer.code, httpStatus), retryAfterMs };
      const { success, data, code } = isRecord(answer.data) ? answer.data : ({} as Record<string, unknown>);
      // A missing `success` is accepted as long as there are data. `{ success: true, data: null }`
      // becomes BAD_RESPONSE, with status 500 if the host names none.
      if (success !== false && data !== undefined && data !== null) return { ok: true, data: data as Data };
      return {
        ...failure(typeof code === 'string' ? code : 'BAD_RESPONSE', httpStatus || 500),
        retryAfterMs,
      };
    });

  // `version` is what remains: `baseRev`, `name` and `thumbnailHash`. Both ways of pushing send
  // these three.
  async function push(cloudId: string, { json, hashes, beforeCommit, ...version }: ProjectPush) {
    const path = cloudProjectPath(cloudId);
    if (!sendsWholeBodies) {
      const prepared = await call<{ key: string; maxBytes: number }>('POST', `${path}/prepare`, {
        baseRev: version.baseRev,
      });
      if (prepared.ok) {
        const { key, maxBytes } = prepared.data;
        const written = await asOwner(async caller => {
          const answer = await media.cloudProjectWrite({ key, content: json, identity: caller, maxBytes });
          return answer.success ? { ok: true, data: answer.size } : hostFailure(answer);
        });
        // Nothing has been noted or committed yet, so the project in the cloud is still the old
        // one.
        if (!written.ok) return written;
        // Has to finish before the commit: if the commit's answer gets lost, the caller still
        // knows which key was sent. A rejection ends the push without a commit.
        await beforeCommit(key);
        // The cover goes as `thumbnailHash`. It is taken out before the cut, so it doesn't use up
        // one of the 20,000 places.
        const listed = hashes.filter(hash => hash !== version.thumbnailHash).slice(0, mostHashes);
        return call<CloudProjectView>('POST', `${path}/commit`, { key, ...version, hashes: listed });
      }
      // Only a 404 means that the site lacks the step. After a timeout or a refusal the next push
      // tries to prepare again.
      if (!isNotFound(prepared)) return prepared;
      // Holds as long as this client does, which spares later pushes the futile request.
      sendsWholeBodies = true;
    }
    // This request carries the project as a JSON value and not as bytes, so the encoded text is
    // parsed again.
    return call<CloudProjectView>('PUT', path, {
      ...version,
      data: JSON.parse(new TextDecoder().decode(json)),
    });
  }

  return {
    push,
    list: () => call<{ items: CloudProjectView[] }>('GET', '/api/storage/projects'),
    // Without `timeoutMs` the 60 seconds of `call` apply, as undefined takes the default.
    get: (cloudId: string, timeoutMs?: number) =>
      call<CloudProjectView>('GET', cloudProjectPath(cloudId), null, timeoutMs),
    /** The body's JSON text. */
    readBody: (bodyKey: string) =>
      asOwner<string>(async caller => {
        const answer = await media.cloudProjectRead({ bodyKey, identity: caller });
        return answer.success ? { ok: true, data: answer.data } : hostFailure(answer);
      }),
    getIndex: () => call<{ items: { id: string; body: unknown }[] }>('GET', indexPath),
    putIndex: (index: ProjectsIndex) => call('PUT', `${indexPath}/index`, { body: index }),
  };
}

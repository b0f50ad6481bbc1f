import type { AdminApiRequest } from '@/common/bridge/adminApi';
import { isRecord } from '@/common/isRecord';
import type { AccountIdentity } from '@/common/results';
import { apiFetch } from '@/platform/apiFetch';
import { readIdentity } from '@/platform/identity';
import { type HttpFacet, platformHost } from '@/platform/platformHost';
import type { StoreResult, StoreTransport } from './records';

const storePath = '/api/storage/store';
const timeoutMs = 60_000;

const noAnswer: StoreResult = { ok: false, status: 0, code: 'NETWORK_ERROR' };

type Send = (method: AdminApiRequest['method'], path: string, body?: object) => Promise<StoreResult>;

function transportOver(send: Send): StoreTransport {
  const request = <Data>(...parts: Parameters<Send>) =>
    send(...parts).catch(() => noAnswer) as Promise<StoreResult<Data>>;
  const itemPath = (store: string, id: string) => `${storePath}/${store}/${encodeURIComponent(id)}`;
  return {
    putItem: (store, id, body, clientUpdatedAt) =>
      request('PUT', itemPath(store, id), { body, clientUpdatedAt }),
    deleteItem: (store, id, clientUpdatedAt) =>
      request('DELETE', `${itemPath(store, id)}?clientUpdatedAt=${clientUpdatedAt}`),
    batch: (store, items) => request('PUT', `${storePath}/${store}`, { items }),
    pull: (store, since, limit) => request('GET', `${storePath}/${store}?since=${since}&limit=${limit}`),
  };
}

const codeIn = (envelope: unknown) =>
  isRecord(envelope) && envelope.code ? String(envelope.code) : undefined;

/** A page that a proxy sent in the site's place is no success: the change would leave the outbox unsent. */
function outcomeOf(envelope: unknown) {
  const isGood = isRecord(envelope) && envelope.success !== false;
  return isGood ? { ok: true, data: envelope.data ?? null } : undefined;
}

/** The browser edition: through the web back end, by the session's cookie. */
export function createStoreTransport(fetch = apiFetch): StoreTransport {
  return transportOver(async (method, path, body) => {
    const content = body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
    const response = await fetch(`/api/admin${path}`, { method, ...content }, timeoutMs);
    const { status, headers } = response;
    const envelope: unknown = await response.json().catch(() => null);
    const retryAfter = /^\d+$/.exec(headers.get('Retry-After') ?? '')?.[0];
    const failure = { ok: false, data: null, code: codeIn(envelope) ?? `HTTP_${status}` };
    return {
      ...((response.ok && outcomeOf(envelope)) || failure),
      status,
      serverTimeMs: Date.parse(headers.get('Date') ?? '') || undefined,
      retryAfterMs: retryAfter === undefined ? undefined : Number(retryAfter) * 1000,
    };
  });
}

/** The desktop edition: through the host's signed call. */
export function createAdminStoreTransport(
  adminCall: HttpFacet['adminApi'] = request => platformHost.http.adminApi(request),
  identity: () => AccountIdentity = readIdentity,
): StoreTransport {
  return transportOver(async (method, path, body) => {
    let caller: AccountIdentity;
    try {
      caller = identity();
    } catch {
      return { ok: false, status: 401, code: 'NO_IDENTITY' };
    }
    const answer = await adminCall({ method, path, body: body ?? null, ...caller, timeoutMs });
    const { httpStatus, serverTime = 0, retryAfterMs } = answer;
    const hints = { serverTimeMs: serverTime > 1e12 ? serverTime : undefined, retryAfterMs };
    if (!answer.success) {
      const status = httpStatus ?? (answer.code === 'NETWORK_ERROR' ? 0 : 500);
      return { ...hints, ok: false, status, code: answer.code };
    }
    const outcome = outcomeOf(answer.data);
    if (outcome) return { ...hints, ...outcome, status: httpStatus ?? 200 };
    return { ...hints, ok: false, status: httpStatus ?? 500, code: codeIn(answer.data) ?? 'BAD_RESPONSE' };
  });
}

import type { AdminApiRequest } from '@/common/bridge/adminApi';
import { errorCode } from '@/common/errors';
import { readAccountCredentials } from './identity';
import { platformHost } from './platformHost';
import { noteServerTime } from './serverClock';
import { recoverIdentityOnce } from './tokenRecoverer';

export interface AdminCallOptions {
  authToken?: string;
  apiId?: string;
}

/** A refused admin call. */
export class AdminApiError extends Error {
  override name = 'AdminApiError';

  constructor(
    message: string,
    readonly code?: string,
    /** The server's clock, when it refused over a wrong time. */
    readonly serverTime?: number,
  ) {
    super(message);
  }
}

type Method = AdminApiRequest['method'];

async function send(caller: string, request: AdminApiRequest): Promise<unknown> {
  const answer = await platformHost.http.adminApi(request);
  noteServerTime(answer.serverTime);
  if (answer.success) return answer.data;
  throw new AdminApiError(answer.error || `${caller} 失败 (${answer.code})`, answer.code, answer.serverTime);
}

/** A call to the admin back end in the caller's name; answers the server's JSON body. */
export async function callAdminApi<Data = unknown>(
  method: Method,
  path: string,
  body: unknown,
  identitySource: string,
  { authToken, apiId }: AdminCallOptions = {},
): Promise<Data> {
  if (!identitySource?.trim()) throw new AdminApiError('adminApi: identitySource 为空', 'INVALID_PARAMS');
  const ask = (token?: string) =>
    send('adminApi', { method, path, body, identitySource, authToken: token, apiId }) as Promise<Data>;
  const requestedAt = Date.now();
  try {
    return await ask(authToken);
  } catch (error) {
    // The token was refused before anything was done, so an order can be sent once more, too.
    const isExpired = authToken !== undefined && errorCode(error) === 'INTROSPECT_REJECTED';
    if (!isExpired || !(await recoverIdentityOnce(requestedAt))) throw error;
    const { accountId, systemToken } = readAccountCredentials();
    if (accountId !== apiId) throw error;
    return ask(systemToken);
  }
}

/** A call to the admin back end that needs no identity. */
export async function publicAdminApi<Data = unknown>(
  method: Method,
  path: string,
  body: unknown = null,
  { timeoutMs }: { timeoutMs?: number } = {},
): Promise<Data> {
  const request = { method, path, body, ...(timeoutMs !== undefined && { timeoutMs }) };
  return (await send('publicAdminApi', request)) as Data;
}

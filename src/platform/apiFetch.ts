import { TimeoutError } from '@/common/async';
import { errorCode } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { sendWindowEvent } from '@/common/windowEvents';
import { holdsDataOfOtherAccount } from './identity';

/** Every request that changes something carries them: a foreign page can't add headers to a form post. */
const changeHeaders = { 'X-Requested-With': 'tavrel-web' };

/** The codes with which the web back end says that the session has ended. */
const sessionEndedCodes = new Set(['SESSION_EXPIRED', 'SESSION_REQUIRED', 'SESSION_REVOKED']);

/** Whether the web back end has refused a request for want of a session, whoever wrapped the error: nobody else was asked. */
export const lacksSession = (error: unknown): boolean =>
  sessionEndedCodes.has(errorCode(error) ?? '') || (error instanceof Error && lacksSession(error.cause));

/** How long an answer may take to begin; its content may take longer. */
const answerLimitMs = 60_000;

export async function announceEndedSession(response: Response): Promise<void> {
  try {
    const body: unknown = await response.clone().json();
    const code = isRecord(body) ? body.code : undefined;
    if (typeof code === 'string' && sessionEndedCodes.has(code)) sendWindowEvent('orvex_session_expired');
  } catch {
    // Not JSON: some proxy on the way refused, which says nothing about the session.
  }
}

/**
 * The browser edition's only road to its back end, on the page's own origin. HTTP errors are no failures here. Unless the
 * caller sets a limit of its own, an answer that doesn't begin is a failure.
 */
export async function apiFetch(path: string, init: RequestInit = {}, timeoutMs = 0): Promise<Response> {
  if (!path.startsWith('/api/')) throw new Error(`apiFetch 只接受同源 /api/ 路径：${path}`);
  // The cookie is the new account's from its login on, while the projects and records here are still the last one's.
  if (path.startsWith('/api/admin/api/storage/') && holdsDataOfOtherAccount())
    throw new Error('账号已变，请重新登录');
  const method = (init.method ?? 'GET').toUpperCase();
  const headers = new Headers(init.headers);
  if (method !== 'GET' && method !== 'HEAD') {
    for (const [name, value] of Object.entries(changeHeaders)) headers.set(name, value);
  }
  const silence = new AbortController();
  const timer = setTimeout(
    () => silence.abort(new TimeoutError('请求超时，请检查网络后重试')),
    answerLimitMs,
  );
  const response = await fetch(path, {
    ...init,
    method,
    headers,
    credentials: 'same-origin',
    signal: timeoutMs > 0 ? AbortSignal.timeout(timeoutMs) : (init.signal ?? silence.signal),
  }).finally(() => clearTimeout(timer));
  if (response.status === 401 && path !== '/api/session/me') await announceEndedSession(response);
  return response;
}

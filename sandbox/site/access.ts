import { json, type SandboxReply, type SandboxRequest } from '../router';
import { type SiteState, type SiteUser, secret } from './state';

export const succeed = (data?: unknown, message = ''): SandboxReply => json({ success: true, message, data });

export const refuse = (message: string, status = 200, more: Record<string, unknown> = {}): SandboxReply =>
  json({ success: false, message, ...more }, status);

/** The page of a list that `p` and `page_size` ask for. */
export function pageOf<Row>(rows: Row[], query: URLSearchParams) {
  const size = Number(query.get('page_size')) || 20;
  const first = (Math.max(1, Number(query.get('p'))) - 1) * size;
  return { items: rows.slice(first, first + size), total: rows.length };
}

export const cookiesOf = ({ headers }: SandboxRequest): Record<string, string> =>
  Object.fromEntries(
    (headers.cookie ?? '').split(/;\s*/).map(pair => pair.split(/=(.*)/s).slice(0, 2) as [string, string]),
  );

/** A user as the site shows them to themselves. */
export const publicUser = ({ password: _, ...user }: SiteUser) => user;

/** Answers a login: the user, and the cookie of a new session. */
export function logIn(state: SiteState, user: SiteUser, wrap = (shown: unknown) => shown): SandboxReply {
  const session = secret();
  state.sessions[session] = user.id;
  return json({ success: true, message: '', data: wrap(publicUser(user)) }, 200, {
    'set-cookie': [`session=${session}; Path=/; HttpOnly`],
  });
}

/**
 * Who asks: by session cookie or by system token, bare or as a bearer, and only together with the user's own id.
 */
export function userOf(state: SiteState, request: SandboxRequest): SiteUser | undefined {
  const token = request.headers.authorization?.replace(/^Bearer\s+/i, '');
  const id = token ? state.systemTokens[token] : state.sessions[cookiesOf(request).session ?? ''];
  const user = state.users.find(one => one.id === id && one.status === 1);
  return user && String(user.id) === request.headers['new-api-user'] ? user : undefined;
}

type UserHandler = (user: SiteUser, request: SandboxRequest) => SandboxReply;

/** Wraps the routes that need a user; nobody else gets past. */
export const forUser =
  (state: SiteState, handler: UserHandler) =>
  (request: SandboxRequest): SandboxReply => {
    const user = userOf(state, request);
    if (user) return handler(user, request);
    return refuse(
      request.headers.authorization
        ? '无权进行此操作，access token 无效'
        : '无权进行此操作，未登录且未提供 access token',
      401,
    );
  };

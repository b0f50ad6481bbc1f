import type { SandboxContext } from '../context';
import { json, type SandboxReply, type SandboxRequest } from '../router';
import { cookiesOf } from '../site/access';
import { type ApiKey, addApiKey, type SiteUser, secret } from '../site/state';

/** The sandbox, as the web back end in front of it sees it. */
export interface Services extends Pick<SandboxContext, 'site' | 'cloud' | 'objects'> {
  address: string;
  /** Writes the site's state to its file. */
  save(): void;
}

export interface Session {
  user: SiteUser;
  /** The headers by which the site knows the user. They never reach the page. */
  siteHeaders: Record<string, string>;
}

const cookieName = 'tavrel_web';
const keptSeconds = 30 * 86_400;

const ownCookie = (request: SandboxRequest) => cookiesOf(request)[cookieName] ?? '';

/** A cookie for the browser. Without `seconds`, it goes when the browser closes. */
export const setCookie = (name: string, value: string, seconds?: number) =>
  `${name}=${value}; Path=/; HttpOnly; SameSite=Lax${seconds === undefined ? '' : `; Max-Age=${seconds}`}`;

export function sessionOf({ site }: Services, request: SandboxRequest): Session | undefined {
  const siteSession = site.webSessions[ownCookie(request)] ?? '';
  const user = site.users.find(({ id, status }) => id === site.sessions[siteSession] && status === 1);
  return user && { user, siteHeaders: { cookie: `session=${siteSession}`, 'new-api-user': String(user.id) } };
}

export function noSession(request: SandboxRequest): SandboxReply {
  const [code, message] = ownCookie(request)
    ? ['SESSION_EXPIRED', '登录已过期，请重新登录']
    : ['SESSION_REQUIRED', '请先登录'];
  return json({ success: false, code, message }, 401);
}

/** Wraps the routes that need a session. */
export const inSession =
  (
    services: Services,
    handler: (session: Session, request: SandboxRequest) => SandboxReply | Promise<SandboxReply>,
  ) =>
  (request: SandboxRequest) => {
    const session = sessionOf(services, request);
    return session ? handler(session, request) : noSession(request);
  };

/** Answers the cookie that ends it in the browser. */
export function endSession({ site, save }: Services, request: SandboxRequest): string {
  delete site.sessions[site.webSessions[ownCookie(request)] ?? ''];
  delete site.webSessions[ownCookie(request)];
  save();
  return setCookie(cookieName, '', 0);
}

/** Takes over a session of the site in place of the browser's last one. Answers the cookie that stands for it. */
export function beginSession(
  services: Services,
  request: SandboxRequest,
  siteSession: string,
  isKept: boolean,
): string {
  endSession(services, request);
  const cookie = secret();
  services.site.webSessions[cookie] = siteSession;
  services.save();
  return setCookie(cookieName, cookie, isKept ? keptSeconds : undefined);
}

/** The key that pays for what the user's pages ask of the models. */
export function gatewayKeyOf(services: Services, user: SiteUser): ApiKey {
  const key = services.site.apiKeys.find(({ userId }) => userId === user.id);
  if (key) return key;
  addApiKey(services.site, user.id, '网页版');
  return gatewayKeyOf(services, user);
}

import { createHash } from 'node:crypto';
import type { GatewayEnvelope } from '@/common/results';
import { json, type Router, type SandboxRequest } from '../router';
import { cookiesOf, publicUser, succeed } from '../site/access';
import { type SiteUser, secret } from '../site/state';
import { beginSession, endSession, gatewayKeyOf, inSession, type Services, setCookie } from './sessions';

const oauthCookie = 'tavrel_oauth';

function sessionUser(user: SiteUser) {
  const { id, ...shown } = publicUser(user);
  return { user: { ...shown, apiId: id } };
}

const redirect = (location: string, cookies: string[]) => ({
  status: 302,
  headers: { location, 'set-cookie': cookies },
});

/** Logging in and out, and what a session may ask about accounts. */
export function addSessionRoutes(router: Router, services: Services): void {
  const { site, address } = services;
  const on: Router['on'] = (route, handler) => router.on(route.replace(' ', ' /api/session'), handler);

  async function askSite(method: string, path: string, headers = {}, sent?: object) {
    const response = await fetch(address + path, { method, headers, body: sent && JSON.stringify(sent) });
    const cookie = /^\w+=(\w+)/.exec(response.headers.get('set-cookie') ?? '')?.[1] ?? '';
    return { statusCode: response.status, body: (await response.json()) as GatewayEnvelope, cookie };
  }
  /** The site refuses with status 200; the page goes by the status. */
  const byStatus = ({ body }: { body: GatewayEnvelope }) => json(body, body.success ? 200 : 400);

  const logIn = (path: string) => async (request: SandboxRequest) => {
    const { remember, ...proof } = request.json();
    const answer = await askSite('POST', path, {}, proof);
    const user = site.users.find(({ id }) => id === site.sessions[answer.cookie]);
    if (!user) return byStatus(answer);
    const cookie = beginSession(services, request, answer.cookie, remember === true);
    return json({ success: true, data: sessionUser(user) }, 200, { 'set-cookie': cookie });
  };

  on('GET /config', () => succeed({ turnstileSiteKey: '', wechatOAuthWeb: true }));
  on(
    'GET /me',
    inSession(services, ({ user }) => succeed(sessionUser(user))),
  );
  on(
    'GET /token',
    inSession(services, ({ user }) => succeed({ name: gatewayKeyOf(services, user).name })),
  );
  on('POST /login', logIn('/api/user/login'));
  on('POST /logout', request =>
    json({ success: true }, 200, { 'set-cookie': endSession(services, request) }),
  );

  on('POST /sms/send', async request =>
    byStatus(await askSite('POST', '/api/user/sms/send', {}, request.json())),
  );
  on('POST /sms/login', logIn('/api/user/sms/login'));
  on(
    'POST /sms/bind',
    inSession(services, async ({ siteHeaders }, request) =>
      byStatus(await askSite('POST', '/api/user/sms/bind', siteHeaders, request.json())),
    ),
  );

  on('GET /scan/new', async () => {
    const nonce = secret();
    const hash = createHash('sha256').update(nonce).digest('hex');
    const answer = await askSite('GET', `/api/oauth/wechat_mp/scan/new?cn=${hash}`);
    return answer.body.success ? succeed({ ...(answer.body.data as object), nonce }) : byStatus(answer);
  });
  on('GET /scan/status', async ({ query }) =>
    byStatus(await askSite('GET', `/api/oauth/wechat_mp/scan/status?${query}`)),
  );
  on('POST /scan/claim', logIn('/api/oauth/wechat_mp/scan/claim'));

  // The whole page goes to WeChat's authorisation page, which sends it back to the second route.
  on('GET /wechat/start', async ({ query }) => {
    const { body, cookie } = await askSite('GET', '/api/oauth/state');
    const begun = `${cookie}.${query.get('remember') === '1' ? 1 : 0}`;
    return redirect(`/wechat/authorize?state=${body.data}`, [setCookie(oauthCookie, begun, 600)]);
  });
  router.on('GET /oauth/wechat_oauth', async request => {
    const [begun, remember] = (cookiesOf(request)[oauthCookie] ?? '').split('.');
    const { body, cookie } = await askSite('GET', `/api/oauth/wechat_oauth?${request.query}`, {
      cookie: `oauth=${begun}`,
    });
    const over = setCookie(oauthCookie, '', 0);
    if (body.success) return redirect('/', [over, beginSession(services, request, cookie, remember === '1')]);
    return redirect(
      `/?login_error=${body.message === 'OAuthStateInvalid' ? 'state_invalid' : 'auth_failed'}`,
      [over],
    );
  });

  async function relayed(...call: Parameters<typeof askSite>) {
    const { statusCode, body } = await askSite(...call);
    return { statusCode, body };
  }
  const relay = (method: string, path: string) =>
    inSession(services, async ({ siteHeaders }, request) =>
      succeed(await relayed(method, path, siteHeaders, method === 'POST' ? request.json() : undefined)),
    );

  for (const step of ['password', 'sms/send', 'sms', 'wechat', 'deactivate']) {
    on(`POST /account/inspect/${step}`, relay('POST', `/api/account/inspect/${step}`));
  }
  on('POST /account/inspect/wechat/new', relay('GET', '/api/oauth/wechat_mp/scan/new?purpose=inspect'));
  on('DELETE /account/self', relay('DELETE', '/api/user/self'));
  on(
    'GET /account/self',
    inSession(services, async ({ siteHeaders }) =>
      succeed({
        self: await relayed('GET', '/api/user/self', siteHeaders),
        extra: await relayed('GET', '/api/user/self/binding-overview', siteHeaders),
      }),
    ),
  );
}

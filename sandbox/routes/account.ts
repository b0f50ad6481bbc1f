/*
 * Answers for a user's own account: profile, system tokens, API keys, and the proof and closing of
 * accounts. System tokens map to a user id and are handled one login at a time, except when an
 * account closes and all of its tokens go. Closing an inspected account takes two steps: a
 * password, SMS code or WeChat scan earns a ticket, and the deactivate route spends it. The
 * account proved may differ from the one logged in.
 */
import type { SandboxContext } from '../context';
import { invitesOf } from '../referral/rebates';
import type { SandboxRequest } from '../router';
import { forUser, publicUser, refuse, succeed } from '../site/access';
import { codeRefusal, sendCode } from '../site/smsCodes';
import { addApiKey, type SiteUser, secret } from '../site/state';

/**
 * Keeps the first six and last four characters: 'sk-abcdefghijkl' becomes 'sk-abc**********ijkl'.
 */
const hiddenKey = (key: string) => `${key.slice(0, 6)}**********${key.slice(-4)}`;

/** The routes of a logged-in user's own account: tokens, API keys, inspection, and the account pages. */
export function addAccountRoutes({ router, site }: SandboxContext): void {
  const on = (
    route: string,
    handler: (user: SiteUser, request: SandboxRequest) => ReturnType<typeof succeed>,
  ) => router.on(route, forUser(site, handler));

  on('GET /api/user/self', user => succeed(publicUser(user)));
  on('GET /api/user/aff', user => succeed(user.aff_code));
  on('GET /api/user/self/binding-overview', user =>
    succeed({ invitee_count: invitesOf(site, user.id).length, created_time: user.created_time }),
  );

  const dropTokens = ({ id }: SiteUser) => {
    // Tokens are keyed by their own text, so finding a user's means going through them all.
    // Object.entries makes a copy first, which lets the loop delete as it goes.
    for (const [token, owner] of Object.entries(site.systemTokens)) {
      if (owner === id) delete site.systemTokens[token];
    }
  };
  // Every login has a system token of its own: an account's devices must not sign each other out.
  on('GET /api/user/token', user => {
    const token = secret();
    site.systemTokens[token] = user.id;
    return succeed(token);
  });
  on('DELETE /api/user/token', (_user, { headers }) => {
    // Deletes just the token that this request carried, so the user's other devices stay logged
    // in.
    delete site.systemTokens[String(headers.authorization).replace(/^Bearer /, '')];
    return succeed();
  });

  // API keys, which the model routes accept. Lists show them with their middle hidden.
  const rateKey = (user: SiteUser, { params }: SandboxRequest) =>
    site.apiKeys.find(key => key.userId === user.id && key.id === Number(params.id));
  on('GET /api/token/', user => {
    // The owner's id is dropped and the key masked in a copy; the stored entry keeps the full key.
    const items = site.apiKeys
      .filter(key => key.userId === user.id)
      .map(({ userId: _, ...key }) => ({
        ...key,
        key: hiddenKey(key.key),
        status: 1,
        unlimited_quota: true,
      }));
    return succeed({ items, total: items.length, page: 1, page_size: 100 });
  });
  on('POST /api/token/', (user, request) => {
    const { name = '', group = '' } = request.json<{ name?: string; group?: string }>();
    addApiKey(site, user.id, name, group);
    return succeed();
  });
  // Creating a key does not return it and the list masks it, so this is where its owner reads it
  // in full.
  on('POST /api/token/:id/key', (user, request) => {
    const key = rateKey(user, request);
    return key ? succeed({ key: key.key }) : refuse('令牌不存在');
  });
  on('DELETE /api/token/:id/', (user, request) => {
    const key = rateKey(user, request);
    if (!key) return refuse('令牌不存在', 404);
    // Removes the key from the shared array in place. The check above matters: for a missing key
    // indexOf gives -1, and splice would then remove the last key of the list.
    site.apiKeys.splice(site.apiKeys.indexOf(key), 1);
    return succeed();
  });

  // Looking into another account takes a proof of whose it is; closing it takes the ticket that the proof gives.
  const overviewOf = (user: SiteUser) => ({
    self: publicUser(user),
    extra: { invitee_count: invitesOf(site, user.id).length, created_time: user.created_time },
  });
  // The shared end of all three proofs. No account and an account whose status is not 1 get the
  // same message, and success stores a ticket that names the proved account, not the one logged
  // in.
  const prove = (user: SiteUser | undefined, message: string, more = {}) => {
    if (user?.status !== 1) return refuse(message);
    const ticket = secret();
    site.tickets[ticket] = user.id;
    return succeed({ ...more, overview: overviewOf(user), ticket });
  };
  on('POST /api/account/inspect/password', (_, request) => {
    const { account = '', password } = request.json<{ account?: string; password?: string }>();
    const user = site.users.find(one => [one.username, one.phone].includes(account));
    // A wrong password is passed on as no user, so the answer does not tell it from an unknown
    // account.
    return prove(user?.password === password ? user : undefined, '账号或密码错误');
  });
  on('POST /api/account/inspect/sms/send', (_, request) =>
    sendCode(site, request.json<{ phone?: string }>().phone),
  );
  on('POST /api/account/inspect/sms', (_, request) => {
    const body = request.json<{ phone?: string; code?: string }>();
    const owner = site.users.find(one => one.phone === body.phone);
    // The code is checked first: whether the number belongs to an account is only told once the
    // code has passed.
    return codeRefusal(site, body) ?? prove(owner, '该手机号没有绑定账号');
  });
  on('POST /api/account/inspect/wechat', (_, request) => {
    const scan = site.scans[request.json<{ scene?: string }>().scene ?? ''];
    // An unknown scene and a scan made for another purpose both read as expired. Until the scan is
    // confirmed, its status is passed back and no ticket is made.
    if (scan?.purpose !== 'inspect') return succeed({ status: 'expired' });
    if (scan.status !== 'confirmed') return succeed({ status: scan.status });
    const owner = site.users.find(one => one.id === scan.userId);
    return prove(owner, '该微信没有绑定账号', { status: 'confirmed' });
  });

  const close = (user: SiteUser) => {
    // The user stays in the list with status 2, which makes later proofs fail. Clearing the phone
    // number means that a lookup by it no longer finds this account.
    Object.assign(user, { status: 2, phone: '', email: '', wechat_id: '' });
    dropTokens(user);
  };
  on('POST /api/account/inspect/deactivate', (user, request) => {
    const { ticket = '' } = request.json<{ ticket?: string }>();
    const owner = site.users.find(one => one.id === site.tickets[ticket]);
    // The ticket goes before the outcome is known, so it works once. An unknown one maps to no
    // user id and ends in the refusal below.
    delete site.tickets[ticket];
    if (!owner) return refuse('验证已过期，请重新验证', 200, { code: 'REAUTH_REQUIRED' });
    close(owner);
    // Tells the client whether the account just closed was the one it is logged in with, whose
    // tokens are now gone.
    return succeed({ self_deactivated: owner === user });
  });
  on('DELETE /api/user/self', user => {
    // Closing drops every token of the user, including the one this request came with.
    close(user);
    return succeed(undefined, '账号已注销');
  });
}

/*
 * Offers several logins that all end in logIn once the user is established. Password and text
 * message are settled by the request itself. Scanning takes three steps, new, status and claim,
 * which share site.scans; the authorisation page takes state, url and callback, tied together by a
 * cookie in site.oauthStates.
 */
import { createHash } from 'node:crypto';
import type { SandboxContext } from '../context';
import { cookiesOf, forUser, logIn, refuse, succeed } from '../site/access';
import { codeRefusal, sendCode } from '../site/smsCodes';
import { addUser, secret } from '../site/state';

/** Every way to log in: password, text message, scanning, and WeChat's authorisation page. */
export function addLoginRoutes({ router, site }: SandboxContext): void {
  router.on('POST /api/user/login', request => {
    const { username, password } = request.json<{ username?: string; password?: string }>();
    const user = site.users.find(one => one.username === username);
    if (!user) return refuse('用户不存在');
    if (user.password !== password) return refuse('密码错误');
    // A status other than 1 refuses the login, and this shows only after the right password.
    return user.status === 1 ? logIn(site, user) : refuse('User has been banned');
  });

  router.on('POST /api/user/sms/send', request => sendCode(site, request.json<{ phone?: string }>().phone));

  router.on('POST /api/user/sms/login', request => {
    const body = request.json<{ phone?: string; code?: string }>();
    const refusal = codeRefusal(site, body);
    if (refusal) return refusal;
    const known = site.users.find(user => user.phone === body.phone && user.status === 1);
    // An unknown number gets an account on its first login, after the code has been accepted.
    return logIn(site, known ?? addUser(site, { phone: body.phone }));
  });

  router.on(
    'POST /api/user/sms/bind',
    forUser(site, (user, request) => {
      const body = request.json<{ phone?: string; code?: string }>();
      // The user's own entry is left out, so binding the number one already has is not refused.
      if (site.users.some(other => other !== user && other.phone === body.phone)) {
        return refuse('该手机号已绑定其他账号');
      }
      const refusal = codeRefusal(site, body);
      if (refusal) return refusal;
      user.phone = body.phone ?? '';
      return succeed(undefined, '绑定成功');
    }),
  );

  router.on('GET /api/oauth/wechat_mp/scan/new', ({ query, origin }) => {
    const scene = secret().slice(0, 16);
    const purpose = query.get('purpose') === 'inspect' ? 'inspect' : 'login';
    // The scan starts as pending and can be claimed only once its status is "confirmed". "cn"
    // holds the SHA-256 hash of a nonce that the client keeps until the claim.
    site.scans[scene] = {
      purpose,
      status: 'pending',
      cn: query.get('cn') ?? '',
      // A scan to log in leads to the practice account, and one to inspect to the other account.
      userId: site.users[purpose === 'login' ? 0 : 1]?.id ?? 0,
    };
    return succeed({ scene, qrUrl: `${origin}/?scene=${scene}` });
  });

  router.on('GET /api/oauth/wechat_mp/scan/status', ({ query }) => {
    const scan = site.scans[query.get('scene') ?? ''];
    // Unknown scenes and scans to inspect both read as "expired", so polling here only ever
    // follows a login.
    return succeed({ status: scan?.purpose === 'login' ? scan.status : 'expired' });
  });

  router.on('POST /api/oauth/wechat_mp/scan/claim', request => {
    const { scene = '', nonce = '' } = request.json<{ scene?: string; nonce?: string }>();
    const scan = site.scans[scene];
    const user = site.users.find(one => one.id === scan?.userId);
    if (!user || scan?.status !== 'confirmed') return refuse('二维码已过期，请刷新后重试');
    // Only the client that began the scan knows the nonce behind the hash; seeing the scene in the
    // QR code is not enough.
    if (createHash('sha256').update(nonce).digest('hex') !== scan.cn)
      return refuse('登录信息不匹配，请刷新二维码后重试');
    // Removed before logging in, so a scene works once; a wrong nonce leaves it in place for
    // another try.
    delete site.scans[scene];
    return logIn(site, user, shown => ({ user: shown }));
  });

  router.on('GET /api/oauth/state', () => {
    const state = secret().slice(0, 24);
    const cookie = secret();
    // The cookie leads to the state, so that later steps can tell whether the same browser comes
    // back.
    site.oauthStates[cookie] = state;
    const reply = succeed(state);
    return { ...reply, headers: { ...reply.headers, 'set-cookie': [`oauth=${cookie}; Path=/; HttpOnly`] } };
  });

  router.on('GET /api/oauth/wechat_oauth/url', request => {
    const state = request.query.get('state') ?? '';
    // Without a known cookie the lookup gives undefined, which differs even from the empty string
    // of a missing state.
    if (site.oauthStates[cookiesOf(request).oauth ?? ''] !== state) return refuse('OAuthStateInvalid');
    return succeed(`${request.origin}/wechat/authorize?state=${encodeURIComponent(state)}`);
  });

  router.on('GET /api/oauth/wechat_oauth', request => {
    const cookie = cookiesOf(request).oauth ?? '';
    const isKnown = site.oauthStates[cookie] === request.query.get('state');
    // Deleted whatever the outcome, so after a failed attempt the client must fetch a new state.
    delete site.oauthStates[cookie];
    const [user] = site.users;
    if (!isKnown || !user) return refuse('OAuthStateInvalid');
    return request.query.get('code') === 'practice' ? logIn(site, user) : refuse('OAuthInvalidCode');
  });
}

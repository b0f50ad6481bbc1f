/*
 * Signs users in and answers account questions through the back end's session API. logIn and tell
 * turn its answers into the app's own results, inspect passes the steps of an account inspection
 * to the shared readers, and askSite fetches what the account site knows of the user. Since the
 * session's cookie identifies the user, the id and cookie arguments go unused, and the token calls
 * give a marker, a plain success or a refusal without asking anyone.
 */
import { dataOf, refuse } from '@/common/accountSite/answers';
import {
  parseInspectTicket,
  readDeactivation,
  readMessage,
  readScanProgress,
  readScanSession,
  siteRefusal,
} from '@/common/accountSite/inspection';
import { readOverview } from '@/common/accountSite/overview';
import type { CaptchaAnswer, GatewayUser } from '@/common/bridge/gatewayApi';
import type { ScanStatus, SignInAnswer } from '@/common/bridge/signInApi';
import { isRecord } from '@/common/isRecord';
import { readSetting, settingsKeys } from '@/common/settings';
import { isUsableText } from '@/common/texts';
import { serverManagedMarker } from '../../credentials';
import type { AuthFacet } from '../../platformHost';
import { askSite } from '../requests/httpFacet';
import { callAccountSessionApi, callSessionApi } from './sessionApi';

/**
 * Read anew at each sign-in, so a changed setting counts at once; anything but the text "true"
 * means no.
 */
const keepsLogin = () => readSetting(settingsKeys.keepLogin) === 'true';
const tokenOf = (captcha?: CaptchaAnswer) => ({ captchaToken: captcha?.captchaToken });

async function logIn(path: string, proof: object, fallback: string): Promise<SignInAnswer> {
  const { status, body } = await callSessionApi(path, { ...proof, remember: keepsLogin() });
  // With another status this is false, which isRecord rejects, so one test covers failed calls and
  // answers without a user.
  const sessionUser = status === 200 && dataOf(body)?.user;
  if (!isRecord(sessionUser)) return siteRefusal(body, fallback);
  // The app's `id` is the back end's `apiId`. It is set after the spread, so an `id` in the answer
  // itself is replaced.
  const { apiId, ...user } = sessionUser;
  return { success: true, user: { ...user, id: apiId } as GatewayUser, cookies: 'web' };
}

async function tell(path: string, fields: object, fallback: string) {
  const { status, body } = await callSessionApi(path, fields);
  return status === 200 ? { success: true as const, message: '' } : siteRefusal(body, fallback);
}

/**
 * Only the body goes on: the readers work out success or refusal from it, without the status.
 */
const inspect = async (path: string, fields?: object) =>
  (await callAccountSessionApi('POST', `/inspect${path}`, fields)).body;

const readSelf = () => askSite<GatewayUser>('GET', '/api/user/self');
const noTokens = async () => refuse('网页版由服务端管理令牌');
/**
 * For calls that have nothing to do on the web but whose callers wait for a success.
 */
const done = async () => ({ success: true });

/** The web back end keeps the site's cookies, tokens and keys. The page has a session cookie that it can't read. */
export const createWebAuthFacet = (): AuthFacet => ({
  async sessionConfig() {
    const { status, body } = await callSessionApi('/config');
    // A status other than 200 or an answer without data gives an empty object, so the page goes on
    // with no Turnstile key and with WeChat web sign-in off.
    const { turnstileSiteKey: key, wechatOAuthWeb } = (status === 200 && dataOf(body)) || {};
    return { turnstileSiteKey: isUsableText(key) ? key : null, wechatOAuthWeb: wechatOAuthWeb === true };
  },

  async apiProxyLogin(username, password, captcha) {
    // Callers of this sign-in look for the user under `data`, unlike those of smsLogin, so it is
    // moved there.
    const { user, ...answer } = await logIn(
      '/login',
      { username, password, ...tokenOf(captcha) },
      '登录失败',
    );
    return { ...answer, data: user };
  },
  smsSend: (phone, captcha) => tell('/sms/send', { phone, ...tokenOf(captcha) }, '验证码发送失败'),
  // The captcha comes after affCode, so a caller with a captcha but no code has to pass undefined
  // in between.
  smsLogin: (phone, code, affCode = '', captcha) =>
    logIn('/sms/login', { phone, code, affCode, ...tokenOf(captcha) }, '登录失败'),
  smsBind: (phone, code) => tell('/sms/bind', { phone, code }, '手机号绑定失败'),

  async wechatMPScanCreate() {
    const { status, body } = await callSessionApi('/scan/new');
    const scan = status === 200 && (dataOf(body) as Record<'scene' | 'nonce' | 'qrUrl', string> | undefined);
    // `success` follows the spread, so no field of the scan can replace it.
    return scan ? { ...scan, success: true } : siteRefusal(body, '二维码获取失败');
  },
  async wechatMPScanPoll(scene) {
    const { status, body } = await callSessionApi(`/scan/status?scene=${encodeURIComponent(scene)}`);
    // Success means only that the question was answered; how far the scan has come stands in
    // `status`.
    return status === 200
      ? { success: true, status: dataOf(body)?.status as ScanStatus }
      : siteRefusal(body, '查询失败');
  },
  // Needs the scene and nonce from wechatMPScanCreate. Polling only reports the scan; this call
  // brings the user.
  wechatMPScanClaim: (scene, nonce) => logIn('/scan/claim', { scene, nonce }, '登录认领失败'),
  /** Answers a promise that never settles: the page leaves, and the back end brings it back. */
  wechatOAuthLogin: () =>
    new Promise(() => location.assign(`/api/session/wechat/start?remember=${keepsLogin() ? 1 : 0}`)),

  // A fixed marker, not a key: it lets callers build their requests as usual, and the back end
  // puts the real key in its place.
  apiProxyGetUserToken: async () => ({ success: true, data: serverManagedMarker }),
  apiProxyRevokeUserToken: done,
  apiProxyGetUserSelf: readSelf,
  apiProxyGetUserSelfWithToken: readSelf,
  apiProxyGetUserAff: () => askSite('GET', '/api/user/aff'),
  apiProxyGetInviteRebateSummary: () => askSite('GET', '/api/user/invite_rebate/summary'),
  apiProxyGetTokenList: noTokens,
  apiProxyGetTokenKey: noTokens,
  apiProxyCreateToken: noTokens,
  apiProxyDeleteToken: noTokens,

  // Blanks around the account are cut off, while the password goes out as typed, since blanks may
  // belong to it.
  accountInspectPassword: async (_id, _cookies, account, password, captcha) =>
    parseInspectTicket(
      await inspect('/password', { account: account.trim(), password, ...tokenOf(captcha) }),
    ),
  accountInspectSmsSend: async (_id, _cookies, phone, captcha) =>
    readMessage(await inspect('/sms/send', { phone, ...tokenOf(captcha) }), '验证码发送失败'),
  accountInspectSms: async (_id, _cookies, phone, code) =>
    parseInspectTicket(await inspect('/sms', { phone, code })),
  accountInspectWeChatCreate: async () => readScanSession(await inspect('/wechat/new')),
  accountInspectWeChatPoll: async (_id, _cookies, scene) =>
    readScanProgress(await inspect('/wechat', { scene })),
  // The account is named by the ticket alone, so an inspection has to have given one before.
  accountInspectDeactivate: async (_id, _cookies, ticket) =>
    readDeactivation(await inspect('/deactivate', { ticket })),
  async accountSelfOverview() {
    const reply = await callAccountSessionApi('GET', '/self');
    // The reply holds two answers, each unpacked by itself. The overview needs both, so if either
    // lacks its data the whole call is refused with the text from the reply's body.
    const [self, extra] = [reply.self, reply.extra].map(part => isRecord(part) && dataOf(part.body));
    return self && extra
      ? { success: true, data: readOverview(self, extra) }
      : siteRefusal(reply.body, '获取账号信息失败');
  },
  accountSelfDelete: async () =>
    readMessage((await callAccountSessionApi('DELETE', '/self')).body, '注销失败'),

  setAccountId: done,
  clearAccountId: done,
});

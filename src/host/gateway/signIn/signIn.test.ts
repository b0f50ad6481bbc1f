/*
 * Runs the login handlers end to end against a sandbox site, from the channel call down to the
 * HTTP request. `hostAt` wires the handlers to a gateway for one address and gives back a function
 * that calls them by channel name, while `act` changes the site behind the host's back, as a phone
 * or the passing of time would. The tests share the sandbox, whose state is renewed before each of
 * them, and the pair `inWindow` and `openWindows`, through which a fake window is scripted and
 * counted. A test of the WeChat window has to set `inWindow` before it starts the login.
 */
import { startSandbox } from '@sandbox/server';
import { createSiteState } from '@sandbox/site/state';
import { callHost } from '@tests/builders/hostChannels';
import { startService } from '@tests/builders/service';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import type { GuestWindowOptions } from '../../services';
import { registerGatewayAuthProxyHandlers } from '../authProxy';
import { createGateway } from '../gateway';
import { registerSmsHandlers } from './sms';
import { registerWechatOAuthHandler, wechatOAuthErrorText } from './wechatOAuth';
import { registerWechatScanHandlers } from './wechatScan';

/**
 * Started at the top level because `call` and the `callback` address below read its address while
 * the tests are still being collected.
 */
const sandbox = await startSandbox();
afterAll(() => sandbox.stop());
// The fresh state is copied into the existing object, so whoever holds `sandbox.site` sees it.
// `void` drops the result, since vitest takes a function returned from this hook for a cleanup.
beforeEach(() => void Object.assign(sandbox.site, createSiteState()));

/** What the user does in the authorisation window once it is open. */
let inWindow: (window: GuestWindowOptions, address: string) => void;
/**
 * Goes up when a window opens and down when it closes, so zero after a login means that no window
 * was left behind. It isn't reset between tests.
 */
let openWindows = 0;

/**
 * Each call builds a gateway and handlers of its own, so a test can point a host at another site
 * without touching the shared one.
 */
const hostAt = (address: string) =>
  callHost(channels => {
    const gateway = createGateway({ address: () => address, idleMs: 1000 });
    registerGatewayAuthProxyHandlers(channels, gateway);
    registerWechatScanHandlers(channels, gateway);
    registerSmsHandlers(channels, gateway);
    registerWechatOAuthHandler(channels, gateway, {
      // Stands in for the desktop: loading the address runs the test's script with the very
      // callbacks that the login passed in, so the script can fire them as a real window would.
      async openGuestWindow(options) {
        openWindows++;
        return {
          load: async address => inWindow(options, address),
          show() {},
          close: () => void openWindows--,
        };
      },
    });
  });
const call = hostAt(sandbox.address);

/** The name behind a session, as the site tells it. */
async function userBehind(cookies: string | undefined, id: number | undefined) {
  // A refused request has no `data`, so the name comes out as undefined and the comparison in the
  // test fails, instead of an exception hiding the cause.
  const { data } = await call('apiProxyGetUserSelf', String(id), cookies ?? '');
  return data?.username;
}

const act = (action: string) => fetch(`${sandbox.address}/_sandbox/${action}`, { method: 'POST' });

test('password: a wrong one is refused in the site’s words; the right one opens a session and a system token', async () => {
  expect(await call('apiProxyLogin', 'lianxi', 'wrong')).toEqual({ success: false, message: '密码错误' });
  const { data, cookies } = await call('apiProxyLogin', 'lianxi', 'lianxi123');
  // The pattern is anchored at both ends: the host hands on just the name and value, without
  // attributes such as Path or HttpOnly.
  expect(cookies).toMatch(/^session=\w+$/);
  expect(await userBehind(cookies, data?.id)).toBe('lianxi');
  const token = await call('apiProxyGetUserToken', String(data?.id), cookies ?? '');
  expect(token).toMatchObject({ success: true, data: expect.any(String) });
});

describe('scanning', () => {
  test('a confirmed scan is claimed once, by whoever holds its nonce', async () => {
    const scan = await call('wechatMPScanCreate');
    const [scene, nonce] = [scan.scene ?? '', scan.nonce ?? ''];
    // 32 random bytes written as hex make 64 digits.
    expect(nonce).toMatch(/^[0-9a-f]{64}$/);
    expect(await call('wechatMPScanPoll', scene)).toEqual({ success: true, status: 'pending' });
    await act('scan');
    expect(await call('wechatMPScanPoll', scene)).toEqual({ success: true, status: 'confirmed' });

    // A well-formed but wrong nonce comes first. The claim after it has to succeed, which shows
    // that a failed attempt doesn't use up the scan.
    expect((await call('wechatMPScanClaim', scene, 'f'.repeat(64))).success).toBe(false);
    const { user, cookies } = await call('wechatMPScanClaim', scene, nonce);
    expect(await userBehind(cookies, user?.id)).toBe('lianxi');
    expect((await call('wechatMPScanClaim', scene, nonce)).success).toBe(false);
  });

  test('a status that the studio doesn’t know counts as expired', async () => {
    const { scene = '' } = await call('wechatMPScanCreate');
    // `failed` is missing from the handler's list of statuses, so the poll falls back to
    // `expired`.
    await act('scan?status=failed');
    expect(await call('wechatMPScanPoll', scene)).toEqual({ success: true, status: 'expired' });
  });
});

describe('text messages', () => {
  const phone = '13800138000';
  // A function, because the code has to be read after each sending; the newest one is last in the
  // list.
  const sentCode = () => sandbox.site.smsCodes.at(-1)?.code ?? '';

  test('a code logs in once, and not after its time', async () => {
    await call('smsSend', phone);
    const code = sentCode();
    // The wrong code must have six digits to get past the host's own check, and must differ from
    // the real one even if that happens to be 000000.
    const wrong = code === '000000' ? '111111' : '000000';
    expect(await call('smsLogin', phone, wrong)).toMatchObject({ success: false, message: /验证码错误/ });
    const { user, cookies } = await call('smsLogin', phone, code);
    expect(await userBehind(cookies, user?.id)).toBe('lianxi');
    // The same code again, right after it has worked.
    expect((await call('smsLogin', phone, code)).success).toBe(false);

    await call('smsSend', phone);
    // The code is sent first and then aged on the site, so this login fails for its age and not
    // for a wrong digit.
    await act('expire?what=codes');
    expect(await call('smsLogin', phone, sentCode())).toMatchObject({
      success: false,
      message: '验证码已过期，请重新获取',
    });
  });

  test('binds a free number to the session’s account', async () => {
    const { data, cookies = '' } = await call('apiProxyLogin', 'lianxi', 'lianxi123');
    await call('smsSend', '13700137000');
    const bound = await call('smsBind', '13700137000', sentCode(), cookies, String(data?.id));
    expect(bound).toEqual({ success: true, message: '绑定成功' });
  });

  test('asks the site nothing that it would refuse anyway', async () => {
    // This service only records what reaches it; the empty list at the end proves that the
    // refusals came from the host.
    await using site = await startService(() => undefined);
    const host = hostAt(site.address);
    // The inputs miss by little: a number of 10 digits, one that starts with 128, a code of five
    // digits, one with a letter, a cookie of blanks. `Promise.all` keeps their order, so the
    // messages below line up with them.
    const answers = await Promise.all([
      host('smsSend', '1380013800'),
      host('smsSend', '12800138000'),
      host('smsLogin', phone, '12345'),
      host('smsLogin', phone, '12345a'),
      host('smsBind', phone, '123456', '  ', '1'),
      host('wechatMPScanPoll', ''),
      host('wechatMPScanClaim', 'scene', ''),
    ]);
    expect(answers.map(({ message }) => message)).toEqual([
      '请输入正确的手机号',
      '请输入正确的手机号',
      '请输入 6 位验证码',
      '请输入 6 位验证码',
      '登录状态已失效，请重新登录',
      '缺少 scene 参数',
      '缺少 scene 或 nonce 参数',
    ]);
    expect(site.requests).toHaveLength(0);
  });
});

describe('WeChat authorisation', () => {
  /** The address to which the practice page's button leads. */
  async function follow(window: GuestWindowOptions, address: string) {
    // Reads the first link of the page as raw HTML, which is why the escaped ampersands have to be
    // turned back before the address is parsed.
    const href = /href="([^"]+)"/.exec(await (await fetch(address)).text())?.[1] ?? '';
    const target = new URL(href.replaceAll('&#38;', '&'), address).href;
    // Asks the window's own guard, as a click on the link would. For the callback address this
    // also ends the login.
    return { target, allowed: window.allowNavigation(target) };
  }

  test('an authorised login comes back with the session', async () => {
    // Not allowed is the good outcome here: the host takes the code from the address and stops the
    // navigation.
    inWindow = async (window, address) => expect((await follow(window, address)).allowed).toBe(false);
    const { data, cookies } = await call('wechatOAuthLogin');
    expect(await userBehind(cookies, data?.id)).toBe('lianxi');
    expect(openWindows).toBe(0);
  });

  // Has to begin like the address that the handler builds with `addressOf`, or the guard would let
  // these navigations pass and the login would go on waiting.
  const callback = `${sandbox.address}/oauth/wechat_oauth`;
  // Each row holds the end of the test's title, what happens in the window and the whole answer
  // expected.
  test.each<[string, (window: GuestWindowOptions, address: string) => void, object]>([
    ['closed by the user', window => window.onClosed(), { success: false, cancelled: true }],
    [
      'with another state',
      window => window.allowNavigation(`${callback}?code=practice&state=other`),
      { success: false, message: 'OAuth state 校验失败，请重试' },
    ],
    [
      'without a code',
      (window, address) => {
        // Takes the real state from the authorisation address, because the state is compared
        // before the code is looked for; a wrong one would give the other message.
        const state = new URL(address).searchParams.get('state');
        window.allowNavigation(`${callback}?state=${state}`);
      },
      { success: false, message: '微信回调缺少 code 参数' },
    ],
    [
      'that can’t be loaded',
      window => {
        // The aborted load is ignored, the timeout decides, and the closing after it comes too
        // late to turn the answer into a cancellation.
        window.onLoadFailed('net::ERR_ABORTED', callback);
        window.onLoadFailed('net::ERR_TIMED_OUT', 'https://wechat.example/');
        window.onClosed();
      },
      { success: false, message: '无法连接微信开放平台: net::ERR_TIMED_OUT' },
    ],
    [
      'that WeChat refuses',
      window => {
        // The title alone ends the login, so the closing that follows changes nothing.
        window.onTitle('参数错误');
        window.onClosed();
      },
      { success: false, message: expect.stringContaining('拒绝了授权请求') },
    ],
  ])('a window %s ends the login', async (_, happen, answer) => {
    inWindow = happen;
    expect(await call('wechatOAuthLogin')).toEqual(answer);
  });

  test('no window opens for a site that sets no cookie', async () => {
    // Every request gets the same successful answer with a state but no cookie, so the login stops
    // after its first step.
    await using site = await startService(() => ({ body: { success: true, data: 'state' } }));
    const answer = await hostAt(site.address)('wechatOAuthLogin');
    expect(answer).toEqual({ success: false, message: '获取登录凭证失败（cookie 为空）' });
  });

  // An empty text gets the general message, a known name is found anywhere within the text, and an
  // unknown text is shown as it is.
  test.each([
    ['', '微信登录失败'],
    ['err: OAuthInvalidCode', '微信授权失败，请重新扫码'],
    ['OAuthUserBanned', 'OAuthUserBanned'],
  ])('the site’s “%s” reads as %s', (text, shown) => {
    expect(wechatOAuthErrorText(text)).toBe(shown);
  });
});

test('a site that can’t be reached gives advice, whatever the way of logging in', async () => {
  await using gone = await startService(() => undefined);
  const { address } = gone;
  // Stopping the service at once leaves an address on which it no longer listens. `await using`
  // disposes of it again at the end of the test, so disposal has to bear a second call.
  await gone[Symbol.asyncDispose]();
  const host = hostAt(address);
  const answers = await Promise.all([
    host('apiProxyLogin', 'a', 'b'),
    host('wechatMPScanCreate'),
    host('smsSend', '13800138000'),
    host('wechatOAuthLogin'),
  ]);
  for (const answer of answers) {
    expect(answer).toMatchObject({ success: false, message: '无法连接账号服务，请检查网络后重试' });
  }
});

/*
 * Checks how a site's raw answer turns into the scan mode, the extra WeChat button and the list of
 * tabs.
 */
import { expect, test } from 'vitest';
import { readLoginOptions, scanModeFor, showWeChatAlternative, visibleLoginTabs } from './loginOptions';

// Each row gives the title, the site's answer, whether WeChat is available here, and the three
// expected results. Missing fields count as offered, so the second row still has 'oauth'.
test.each([
  ['says nothing', {}, true, 'qr', true, ['scan', 'sms', 'password']],
  [
    'has no scan login',
    { wechat_mp_login_enabled: false },
    true,
    'oauth',
    false,
    ['scan', 'sms', 'password'],
  ],
  [
    'has neither, nor SMS',
    { wechat_mp_login_enabled: false, wechat_oauth: false, sms_login_enabled: false },
    true,
    'hidden',
    false,
    ['password'],
  ],
  ['can not be authorised here', {}, false, 'qr', false, ['scan', 'sms', 'password']],
] as const)('a site that %s', (_, status, wechatAvailable, mode, alternative, tabs) => {
  const options = readLoginOptions(status, wechatAvailable);
  expect(scanModeFor(options)).toBe(mode);
  expect(showWeChatAlternative(options)).toBe(alternative);
  expect(visibleLoginTabs(options)).toEqual(tabs);
});

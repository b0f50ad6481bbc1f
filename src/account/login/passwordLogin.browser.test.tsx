import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { userService } from '../userService';
import { LoginPage } from './LoginPage';

const refused = { success: false as const, message: '密码错误' };
/**
 * A spy, as the tests count the calls; the refusal keeps the page open after each attempt.
 */
const apiProxyLogin = vi.fn(async () => refused);
let desktop: ReturnType<typeof enterDesktop>;

beforeEach(() => {
  // Remembered names and choices must not pass from one test to the next.
  localStorage.clear();
  desktop = enterDesktop({
    apiProxyLogin,
    // An empty status leaves all methods offered, so the three tabs are there.
    paymentGetStatus: async () => ({ statusCode: 200, body: { success: true, data: {} } }),
    // No scan session comes about, so the scan tab starts no polls.
    wechatMPScanCreate: async () => ({ success: false, message: '' }),
  });
});
afterEach(() => {
  desktop.leave();
  // Clears the recorded calls, which the exact counts need, and keeps the refusing answer.
  vi.clearAllMocks();
});

const tab = (name: string) => page.getByRole('tab', { name }).click();

test('the arrow keys lead through all tabs; a pressed one hands the focus to its first empty field', async () => {
  // With the name filled in from storage, the password is the first empty field.
  userService.saveRememberedUsername('anna');
  await render(<LoginPage onAuthSuccess={() => {}} />);
  await userEvent.tab();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByLabelText('手机号')).toBeVisible();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByRole('tab', { name: '密码登录' })).toHaveFocus();
  // Leaves the tab first, so that the next click really opens it anew.
  await tab('短信登录');
  await tab('密码登录');
  await expect.element(page.getByLabelText('密码', { exact: true })).toHaveFocus();
});

test('the remembered password logs in by itself, what was typed since waits for the button', async () => {
  await userService.saveRememberedCredentials('anna', 'anna-password');
  userService.enableAutoLogin();
  await render(<LoginPage onAuthSuccess={() => {}} />);
  await tab('密码登录');
  await expect.element(page.getByText('请检查密码是否正确')).toBeVisible();
  // Waits for the refusal on screen first, so the automatic attempt is already over when the calls
  // are counted.
  expect(apiProxyLogin).toHaveBeenCalledExactlyOnceWith('anna', 'anna-password', undefined);

  // Just these two timers are faked, and only after the first login has run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await page.getByLabelText('密码', { exact: true }).fill('anna-pass');
  await tab('扫码登录');
  await tab('密码登录');
  // Gives a second automatic login time to start, so that the unchanged count of 1 means
  // something.
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(apiProxyLogin).toHaveBeenCalledTimes(1);
  await expect.element(page.getByLabelText('密码', { exact: true })).toHaveValue('anna-pass');
});

test('after a logout the remembered password waits for the button', async () => {
  await userService.saveRememberedCredentials('anna', 'anna-password');
  userService.enableAutoLogin();
  expect(await userService.logout()).toMatchObject({ success: true });
  await render(<LoginPage onAuthSuccess={() => {}} />);
  // Faked before the tab opens, so a timer set by the opening is under the test's control.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await tab('密码登录');
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(apiProxyLogin).not.toHaveBeenCalled();
  // The choice itself outlives the logout; it is the start that is held back.
  await expect.element(page.getByLabelText('自动登录')).toBeChecked();
  await page.getByRole('button', { name: '登录', exact: true }).click();
  expect(apiProxyLogin).toHaveBeenCalledOnce();
});

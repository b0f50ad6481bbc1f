import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SmsTab } from './SmsTab';
import { useCaptcha } from './useCaptcha';
import { useSmsLogin } from './useSmsLogin';

const consent = {
  userEnabled: false,
  privacyEnabled: false,
  agreed: false,
  setAgreed: () => {},
  open: () => {},
};

function Login({ siteKey }: { siteKey?: string }) {
  const captcha = useCaptcha(siteKey);
  return (
    <SmsTab sms={useSmsLogin({ onAuthSuccess: () => {}, captcha })} captcha={captcha} consent={consent} />
  );
}

let desktop: ReturnType<typeof enterDesktop>;
afterEach(() => {
  desktop.leave();
  globalThis.turnstile = undefined;
});

test('a captcha token serves one request: sending a code and logging in take one each', async () => {
  const smsSend = vi.fn(async () => ({ success: true as const, message: '' }));
  const smsLogin = vi.fn(async () => ({ success: false as const, message: '验证码已过期，请重新获取' }));
  desktop = enterDesktop({ smsSend, smsLogin });
  let solve: (token: string) => void = () => {};
  globalThis.turnstile = {
    render: (_, { callback }) => {
      solve = callback;
      return 'widget';
    },
    remove: vi.fn(),
  };
  await render(<Login siteKey="site" />);
  const send = page.getByRole('button', { name: '获取验证码' });
  const submit = page.getByRole('button', { name: '登录 / 注册' });
  await page.getByLabelText('手机号').fill('138-0013-8000 x');
  await expect.element(page.getByLabelText('手机号')).toHaveValue('13800138000');
  await expect.element(send).toBeDisabled();

  solve('first');
  await send.click();
  expect(smsSend).toHaveBeenCalledExactlyOnceWith('13800138000', { captchaToken: 'first' });
  await expect.element(page.getByRole('button', { name: '后重发' })).toBeDisabled();
  await expect.element(page.getByLabelText('验证码')).toHaveFocus();
  await expect.element(submit).toBeDisabled();

  solve('second');
  await page.getByLabelText('验证码').fill('123456');
  await submit.click();
  expect(smsLogin).toHaveBeenCalledExactlyOnceWith('13800138000', '123456', undefined, {
    captchaToken: 'second',
  });
  await expect.element(page.getByText('验证码已过期，请重新获取')).toBeVisible();
  await expect.element(page.getByLabelText('验证码')).toHaveValue('123456');
});

test('a refused code request starts no countdown, and a wrong number sends nothing', async () => {
  const smsSend = vi.fn(async () => ({ success: false as const, message: '发送过于频繁，请稍后再试' }));
  desktop = enterDesktop({ smsSend });
  await render(<Login />);
  const send = page.getByRole('button', { name: '获取验证码' });
  await page.getByLabelText('手机号').fill('12800138000');
  await send.click();
  await expect.element(page.getByText('请输入正确的手机号')).toBeVisible();
  expect(smsSend).not.toHaveBeenCalled();

  await page.getByLabelText('手机号').fill('13800138000');
  await send.click();
  await expect.element(page.getByText('发送过于频繁，请稍后再试')).toBeVisible();
  await expect.element(send).toBeEnabled();
});

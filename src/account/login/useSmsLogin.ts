import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { isMobileNumber, isSmsCode } from '@/common/phone';
import { platformHost } from '@/platform/platformHost';
import { userService } from '../userService';
import { digitsOf, phoneOf, useResendCountdown } from './smsCode';
import type { Captcha } from './useCaptcha';

export interface SmsLogin {
  phone: string;
  code: string;
  /** Seconds until another code can be sent. */
  countdown: number;
  phase: 'idle' | 'sending' | 'submitting';
  error: string;
  /** Which typed value is missing or wrong. */
  fieldHint: string;
  setPhone(text: string): void;
  setCode(text: string): void;
  sendCode(): Promise<void>;
  submit(): Promise<void>;
}

export function useSmsLogin({
  onAuthSuccess,
  captcha,
}: {
  onAuthSuccess: () => void;
  captcha: Captcha;
}): SmsLogin {
  const [phone, setPhone] = useState('');
  const [code, setCode] = useState('');
  const countdown = useResendCountdown();
  const [phase, setPhase] = useState<SmsLogin['phase']>('idle');
  const [error, setError] = useState('');
  const [fieldHint, setFieldHint] = useState('');

  /** Runs a request and shows the failure that it answers or throws. */
  async function run(busy: 'sending' | 'submitting', work: () => Promise<string | undefined>) {
    setPhase(busy);
    const failure = await work().catch(thrown => errorMessage(thrown, '网络异常，请稍后再试'));
    if (failure) setError(failure);
    setPhase('idle');
  }

  async function send(): Promise<string | undefined> {
    const answer = await platformHost.auth.smsSend(phone, captcha.take());
    if (!answer.success) return answer.message || '发送失败';
    countdown.start();
    return undefined;
  }

  async function logIn(): Promise<string | undefined> {
    const answer = await platformHost.auth.smsLogin(phone, code, undefined, captcha.take());
    if (!answer.success || !answer.user || !answer.cookies) return answer.message || '登录失败';
    const stored = await userService.loginWithUserData(answer.user, answer.cookies, 'sms');
    if (!stored.success) return stored.message;
    onAuthSuccess();
    return undefined;
  }

  /** What has to be typed first, and whether this edition can do it at all. */
  function refuse(hint: string | undefined, method: unknown): boolean {
    setError('');
    setFieldHint(hint ?? '');
    if (hint) return true;
    if (typeof method === 'function') return false;
    setError('短信登录服务不可用，请稍后重试');
    return true;
  }

  const phoneHint = isMobileNumber(phone) ? undefined : '请输入正确的手机号';
  return {
    phone,
    code,
    countdown: countdown.seconds,
    phase,
    error,
    fieldHint,
    setPhone(text) {
      setPhone(phoneOf(text));
      setFieldHint('');
    },
    setCode(text) {
      setCode(digitsOf(text, 6));
      setFieldHint('');
    },
    async sendCode() {
      if (!refuse(phoneHint, platformHost.auth.smsSend)) await run('sending', send);
    },
    async submit() {
      const hint = phoneHint ?? (isSmsCode(code) ? undefined : '请输入 6 位验证码');
      if (!refuse(hint, platformHost.auth.smsLogin)) await run('submitting', logIn);
    },
  };
}

import { useState } from 'react';
import { platformHost } from '@/platform/platformHost';
import { userService } from '../userService';
import type { Captcha } from './useCaptcha';

const AUTO_LOGIN_DELAY_MS = 500;

export interface PasswordLogin {
  username: string;
  password: string;
  remember: boolean;
  autoLogin: boolean;
  loading: boolean;
  error: string;
  /** A browser keeps no password. */
  canRemember: boolean;
  setUsername(text: string): void;
  setPassword(text: string): void;
  setRemember(on: boolean): void;
  setAutoLogin(on: boolean): void;
  submit(): Promise<void>;
  /** Logs in with the remembered password, if the user wants that; answers how to hold it back. */
  startAutoLogin(): (() => void) | undefined;
}

function readRemembered(canRemember: boolean) {
  const username = userService.getRememberedUsername() ?? '';
  const password = (canRemember && userService.getRememberedPassword()) || '';
  return { username, password, autoLogin: userService.isAutoLoginEnabled() && !!username && !!password };
}

export function usePasswordLogin({
  onAuthSuccess,
  captcha,
}: {
  onAuthSuccess: () => void;
  captcha: Captcha;
}): PasswordLogin {
  const canRemember = platformHost.kind !== 'web';
  const [remembered] = useState(() => readRemembered(canRemember));
  const [username, setUsername] = useState(remembered.username);
  const [password, setPassword] = useState(remembered.password);
  const [remember, setRemember] = useState(remembered.password !== '');
  const [autoLogin, setAutoLogin] = useState(remembered.autoLogin);
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState('');

  async function keepChoices() {
    userService.saveRememberedUsername(username);
    if (autoLogin) userService.setAutoLogin(true);
    else userService.clearAutoLogin();
    if (remember) await userService.saveRememberedPassword(password);
    else await userService.clearRememberedPassword();
  }

  async function submit() {
    setError('');
    if (!username || !password) return setError('请填写用户名和密码');
    setLoading(true);
    const answer = await userService.login(username, password, captcha.take());
    if (answer.success) {
      // A password that can't be kept is asked for next time; the login itself stands.
      await keepChoices().catch(() => {});
      return onAuthSuccess();
    }
    setError(answer.message);
    setLoading(false);
  }

  return {
    username,
    password,
    remember,
    autoLogin,
    loading,
    error,
    canRemember,
    setUsername,
    setPassword,
    setRemember(on) {
      setRemember(on);
      if (!on) setAutoLogin(false);
    },
    setAutoLogin,
    submit,
    startAutoLogin() {
      // A form that was changed since then waits for the button.
      const isAsRemembered = username === remembered.username && password === remembered.password;
      if (!remembered.autoLogin || !autoLogin || !isAsRemembered || loading) return undefined;
      if (userService.isAutoLoginHeld()) return undefined;
      const timer = setTimeout(submit, AUTO_LOGIN_DELAY_MS);
      return () => clearTimeout(timer);
    },
  };
}

/*
 * Draws the password form over a login state that its caller owns, so the fields are controlled
 * and survive a change of tab. Opening the tab mounts it and calls `startAutoLogin`; a function
 * returned from there runs as the effect's cleanup when the tab is left. Submitting goes through
 * `LoginForm`, which also gets the consent and the captcha.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { registrationPage } from '../site';
import type { Consent } from './AgreementRow';
import { ErrorBox } from './ErrorBox';
import { LoginForm } from './LoginForm';
import styles from './login.module.css';
import type { Captcha } from './useCaptcha';
import type { PasswordLogin } from './usePasswordLogin';

export function PasswordTab({
  login,
  captcha,
  consent,
}: {
  /**
   * Holds the typed text as well as the remember and auto-login choices; this component keeps no
   * copy of them.
   */
  login: PasswordLogin;
  captcha: Captcha;
  consent: Consent;
}) {
  // Kept in the tab itself, so the password is masked again whenever the tab is reopened.
  const [isShown, setIsShown] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only opening the tab starts it.
  useEffect(() => login.startAutoLogin(), []);
  // The eye button has a `tabIndex` of -1, so the Tab key passes it by on the way from the
  // password to the next control. The two checkboxes appear where `canRemember` holds, and the
  // automatic login can be ticked only while the password is remembered.
  return (
    <>
      <LoginForm
        consent={consent}
        captcha={captcha}
        busy={login.loading}
        submitLabel="登录"
        onSubmit={login.submit}
      >
        <ErrorBox text={login.error} />
        <TextField
          className={styles.field}
          value={login.username}
          onChange={login.setUsername}
          placeholder="用户名 / 邮箱"
          aria-label="用户名或邮箱"
          autoComplete="username"
        />
        <TextField
          className={styles.field}
          value={login.password}
          onChange={login.setPassword}
          type={isShown ? 'text' : 'password'}
          placeholder="密码"
          aria-label="密码"
          autoComplete="current-password"
          suffix={
            <IconButton
              size="sm"
              label={isShown ? '隐藏密码' : '显示密码'}
              tabIndex={-1}
              onClick={() => setIsShown(!isShown)}
            >
              {isShown ? <EyeOff size={16} /> : <Eye size={16} />}
            </IconButton>
          }
        />
        {login.canRemember && (
          <div className={styles.choices}>
            <Checkbox checked={login.remember} onChange={login.setRemember} label="记住密码" />
            <Checkbox
              checked={login.autoLogin}
              onChange={login.setAutoLogin}
              disabled={!login.remember}
              label="自动登录"
            />
          </div>
        )}
      </LoginForm>
      <a className={styles.below} href={registrationPage()} target="_blank" rel="noopener noreferrer">
        还没有账号？前往Tavrel注册 →
      </a>
    </>
  );
}

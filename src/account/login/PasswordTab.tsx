import { Eye, EyeOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { registrationPage } from '../site';
import { AgreementRow, agreementPrompt, type Consent, lacksConsent } from './AgreementRow';
import { CaptchaWidget } from './CaptchaWidget';
import { ErrorBox } from './ErrorBox';
import styles from './login.module.css';
import type { Captcha } from './useCaptcha';
import type { PasswordLogin } from './usePasswordLogin';

export function PasswordTab({
  login,
  captcha,
  consent,
}: {
  login: PasswordLogin;
  captcha: Captcha;
  consent: Consent;
}) {
  const [isShown, setIsShown] = useState(false);
  const isHeld = lacksConsent(consent);
  const canSubmit = !login.loading && !isHeld && captcha.solved;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only opening the tab starts it.
  useEffect(() => login.startAutoLogin(), []);
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={event => {
        event.preventDefault();
        if (canSubmit) void login.submit();
      }}
    >
      <ErrorBox text={login.error} />
      <TextField
        className={styles.field}
        value={login.username}
        onChange={login.setUsername}
        placeholder="用户名 / 邮箱"
        aria-label="用户名或邮箱"
        autoComplete="username"
        autoFocus={!login.username}
      />
      <TextField
        className={styles.field}
        value={login.password}
        onChange={login.setPassword}
        type={isShown ? 'text' : 'password'}
        placeholder="密码"
        aria-label="密码"
        autoComplete="current-password"
        autoFocus={login.username !== ''}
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
      <AgreementRow consent={consent} />
      {captcha.siteKey && (
        <CaptchaWidget key={captcha.key} siteKey={captcha.siteKey} onToken={captcha.setToken} />
      )}
      <Button
        type="submit"
        size="lg"
        loading={login.loading}
        disabled={isHeld || !captcha.solved}
        title={isHeld ? agreementPrompt : undefined}
      >
        {login.loading ? '登录中...' : '登录'}
      </Button>
      <a className={styles.hint} href={registrationPage()} target="_blank" rel="noopener noreferrer">
        还没有账号？前往Tavrel注册 →
      </a>
    </form>
  );
}

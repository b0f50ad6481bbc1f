import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { AgreementRow, agreementPrompt, type Consent, lacksConsent } from './AgreementRow';
import { CaptchaWidget } from './CaptchaWidget';
import { ErrorBox } from './ErrorBox';
import styles from './login.module.css';
import type { Captcha } from './useCaptcha';
import type { SmsLogin } from './useSmsLogin';

function sendLabel({ phase, countdown }: SmsLogin): string {
  if (phase === 'sending') return '发送中...';
  return countdown > 0 ? `${countdown}s 后重发` : '获取验证码';
}

export function SmsTab({ sms, captcha, consent }: { sms: SmsLogin; captcha: Captcha; consent: Consent }) {
  const isBusy = sms.phase === 'submitting';
  const isHeld = lacksConsent(consent);
  const canSubmit = !isBusy && !isHeld && captcha.solved;
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={event => {
        event.preventDefault();
        if (canSubmit) void sms.submit();
      }}
    >
      <TextField
        className={styles.field}
        value={sms.phone}
        onChange={sms.setPhone}
        placeholder="请输入手机号"
        aria-label="手机号"
        inputMode="numeric"
        autoComplete="tel-national"
        autoFocus
      />
      <div className={styles.codeRow}>
        <TextField
          className={styles.field}
          value={sms.code}
          onChange={sms.setCode}
          placeholder="6 位验证码"
          aria-label="验证码"
          inputMode="numeric"
          autoComplete="one-time-code"
        />
        <Button
          variant="secondary"
          disabled={sms.countdown > 0 || sms.phase !== 'idle' || !captcha.solved}
          onClick={sms.sendCode}
        >
          {sendLabel(sms)}
        </Button>
      </div>
      {sms.fieldHint && (
        <p role="alert" className={styles.fieldHint}>
          {sms.fieldHint}
        </p>
      )}
      <ErrorBox text={sms.error} />
      <AgreementRow consent={consent} />
      {captcha.siteKey && (
        <CaptchaWidget key={captcha.key} siteKey={captcha.siteKey} onToken={captcha.setToken} />
      )}
      <Button
        type="submit"
        size="lg"
        loading={isBusy}
        disabled={isHeld || !captcha.solved}
        title={isHeld ? agreementPrompt : undefined}
      >
        {isBusy ? '登录中...' : '登录 / 注册'}
      </Button>
      <p className={styles.hint}>新手机号将自动注册Tavrel账号</p>
    </form>
  );
}

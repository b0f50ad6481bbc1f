/*
 * Draws the SMS form over a state that its caller owns: phone, code, phase and countdown. Sending
 * a code and submitting the form are separate actions. A running countdown both blocks another
 * send and moves the focus to the code field.
 */
import { useEffect, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import type { Consent } from './AgreementRow';
import { ErrorBox } from './ErrorBox';
import { LoginForm } from './LoginForm';
import styles from './login.module.css';
import type { Captcha } from './useCaptcha';
import type { SmsLogin } from './useSmsLogin';

/**
 * Sending wins over the countdown. Otherwise a countdown of 42 reads '42s 后重发', and 0 offers to
 * get a code.
 */
function sendLabel({ phase, countdown }: SmsLogin): string {
  if (phase === 'sending') return '发送中...';
  return countdown > 0 ? `${countdown}s 后重发` : '获取验证码';
}

export function SmsTab({ sms, captcha, consent }: { sms: SmsLogin; captcha: Captcha; consent: Consent }) {
  const codeField = useRef<HTMLInputElement>(null);
  // Reduced to a boolean so that the effect below runs when the countdown starts or ends, not
  // every second. A step from 42 to 41 leaves it true, so the focus isn't pulled back from another
  // field.
  const isCodeSent = sms.countdown > 0;
  useEffect(() => {
    // Also applies on mount: coming back to the tab during a countdown leads straight to the code.
    if (isCodeSent) codeField.current?.focus();
  }, [isCodeSent]);
  // The send button needs three things at once: no countdown, an idle phase and a solved captcha.
  // So no code can be requested while the form is being submitted.
  return (
    <>
      <LoginForm
        consent={consent}
        captcha={captcha}
        busy={sms.phase === 'submitting'}
        submitLabel="登录 / 注册"
        onSubmit={sms.submit}
      >
        <TextField
          className={styles.field}
          value={sms.phone}
          onChange={sms.setPhone}
          placeholder="请输入手机号"
          aria-label="手机号"
          inputMode="numeric"
          autoComplete="tel-national"
        />
        <div className={styles.codeRow}>
          <TextField
            ref={codeField}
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
            disabled={isCodeSent || sms.phase !== 'idle' || !captcha.solved}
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
      </LoginForm>
      <p className={styles.below}>新手机号将自动注册Tavrel账号</p>
    </>
  );
}

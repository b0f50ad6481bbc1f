import { type ReactNode, useEffect, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { AgreementRow, agreementPrompt, type Consent, lacksConsent } from './AgreementRow';
import { CaptchaWidget } from './CaptchaWidget';
import styles from './login.module.css';
import type { Captcha } from './useCaptcha';

/** What the site asks of every login: its fields, then the consent, the captcha and one button. */
export function LoginForm({
  consent,
  captcha,
  busy,
  submitLabel,
  onSubmit,
  children,
}: {
  consent: Consent;
  captcha: Captcha;
  busy: boolean;
  submitLabel: string;
  onSubmit: () => void;
  children: ReactNode;
}) {
  const isHeld = lacksConsent(consent);
  const formRef = useRef<HTMLFormElement>(null);
  useEffect(() => {
    // A tab that was reached by keys keeps the focus, so that the arrows lead on to the next one.
    if (document.activeElement?.matches('[role=tab]:focus-visible')) return;
    formRef.current?.querySelector<HTMLElement>('input:placeholder-shown')?.focus();
  }, []);
  return (
    <form
      ref={formRef}
      className={styles.form}
      noValidate
      onSubmit={event => {
        event.preventDefault();
        if (!busy && !isHeld && captcha.solved) onSubmit();
      }}
    >
      {children}
      <AgreementRow consent={consent} />
      {captcha.siteKey && (
        <CaptchaWidget key={captcha.key} siteKey={captcha.siteKey} onToken={captcha.setToken} />
      )}
      <Button
        type="submit"
        size="lg"
        loading={busy}
        disabled={isHeld || !captcha.solved}
        title={isHeld ? agreementPrompt : undefined}
      >
        {busy ? '登录中...' : submitLabel}
      </Button>
    </form>
  );
}

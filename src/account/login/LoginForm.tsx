import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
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
  /** The browser submits nothing by Enter while the button is disabled. */
  function sayWhatIsMissing(event: KeyboardEvent) {
    const isInText = (event.target as Element).matches('input:not([type="checkbox"])');
    if (event.key === 'Enter' && isHeld && isInText && !isComposingKey(event)) toast.warning(agreementPrompt);
  }
  return (
    <form
      ref={formRef}
      className={`cx-column ${styles.form}`}
      noValidate
      onKeyDown={sayWhatIsMissing}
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
      {isHeld && <p className={styles.missing}>{agreementPrompt}</p>}
    </form>
  );
}

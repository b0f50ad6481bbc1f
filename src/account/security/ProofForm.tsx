/*
 * Lays out a form that ends in an optional captcha and a submit button, around whatever fields the
 * caller passes.
 */
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { CaptchaWidget } from '../login/CaptchaWidget';
import type { Captcha } from '../login/useCaptcha';

interface ProofFormProps {
  captcha: Captcha;
  isBusy: boolean;
  submitLabel: string;
  onSubmit(): void;
  children: ReactNode;
}

export function ProofForm({ captcha, isBusy, submitLabel, onSubmit, children }: ProofFormProps) {
  return (
    <form
      className="cx-stack cx-apart"
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        // The Enter key can submit a form too, so a busy form ignores it here.
        if (!isBusy) onSubmit();
      }}
    >
      {children}
      {captcha.siteKey && (
        <CaptchaWidget key={captcha.key} siteKey={captcha.siteKey} onToken={captcha.setToken} />
      )}
      <Button type="submit" loading={isBusy}>
        {submitLabel}
      </Button>
    </form>
  );
}

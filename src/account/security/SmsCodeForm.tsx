/*
 * Collects a phone number and the code sent to it, leaving the requests themselves to the send and
 * submit props. Both requests pass through run, which tracks the busy state and reports the
 * outcome to onFailure. The form shows its own hints about malformed input, while refusals are the
 * parent's to display. Changing the number after a code was sent starts the exchange over.
 */
import { useState } from 'react';
import type { CaptchaAnswer } from '@/common/bridge/gatewayApi';
import { errorMessage } from '@/common/errors';
import { isMobileNumber, isSmsCode } from '@/common/phone';
import type { HostResult } from '@/common/results';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { digitsOf, phoneOf, useResendCountdown } from '../login/smsCode';
import { useCaptcha } from '../login/useCaptcha';
import { useCaptchaSiteKey } from '../login/useCaptchaSiteKey';
import { ProofForm } from './ProofForm';
import styles from './security.module.css';

interface SmsCodeFormProps {
  submitLabel: string;
  /** When a refusal has no words of its own. */
  submitFailure: string;
  send(phone: string, captcha?: CaptchaAnswer): Promise<HostResult>;
  submit(phone: string, code: string): Promise<HostResult>;
  /** Hears of each refusal, and with the empty text that it no longer holds. */
  onFailure(message: string): void;
}

/** Proves that the user has a phone: the number, and the code that is sent to it. */
export function SmsCodeForm({ submitLabel, submitFailure, send, submit, onFailure }: SmsCodeFormProps) {
  const captcha = useCaptcha(useCaptchaSiteKey());
  const [phone, setPhone] = useState('');
  const [code, setCode] = useState('');
  // Set by pressing either button. Until then a short number draws no complaint: ten digits stay
  // silent, while eleven characters that form no valid number show the error at once.
  const [isPhoneChecked, setPhoneChecked] = useState(false);
  const [codeHint, setCodeHint] = useState('');
  const [isSent, setSent] = useState(false);
  const [busy, setBusy] = useState<'sending' | 'submitting'>();
  const countdown = useResendCountdown();
  const isValid: boolean = isMobileNumber(phone);

  function changePhone(text: string) {
    // Input that comes down to the same number must not throw away a code already sent.
    if (phoneOf(text) === phone) return;
    setPhone(phoneOf(text));
    setPhoneChecked(false);
    onFailure('');
    // The rest matters only after a code went out: it belongs to the old number, so the typed
    // digits and the waiting time go with it.
    if (!isSent) return;
    setSent(false);
    countdown.stop();
    setCode('');
    setCodeHint('手机号已变化，请重新获取验证码');
  }

  // Turns a rejected request into an ordinary refusal, so callers just look at the returned
  // boolean. The refusal's own message comes first and failure fills in when it is empty; a
  // success reports the empty text, which clears the parent's banner.
  async function run(what: typeof busy, request: () => Promise<HostResult>, failure: string) {
    setBusy(what);
    setCodeHint('');
    const { success, message } = await request().catch(error => ({
      success: false,
      message: errorMessage(error),
    }));
    setBusy(undefined);
    onFailure(success ? '' : message || failure);
    return success;
  }

  async function sendCode() {
    setPhoneChecked(true);
    // The captcha answer is taken inside the callback, so an invalid number doesn't use one up.
    if (!isValid || !(await run('sending', () => send(phone, captcha.take()), '验证码发送失败'))) return;
    // Reached after a successful send only, so a refused one starts no countdown.
    setSent(true);
    countdown.start();
  }

  // The number is checked first, and the code hint appears only once the number is valid. An
  // incomplete code is stopped here without a request.
  function submitCode() {
    setPhoneChecked(true);
    if (!isValid) return;
    if (isSmsCode(code)) void run('submitting', () => submit(phone, code), submitFailure);
    else setCodeHint('请输入完整的 6 位短信验证码');
  }

  // Only submitting marks the whole form as busy; sending has its own button state. The number is
  // read-only during both, so it can't change under a running request.
  return (
    <ProofForm
      captcha={captcha}
      isBusy={busy === 'submitting'}
      submitLabel={submitLabel}
      onSubmit={submitCode}
    >
      <TextField
        value={phone}
        onChange={changePhone}
        error={!isValid && (isPhoneChecked || phone.length === 11) && '请输入有效的 11 位中国大陆手机号'}
        readOnly={busy !== undefined}
        placeholder="手机号"
        aria-label="手机号"
        inputMode="numeric"
      />
      <div className={styles.codeRow}>
        <TextField
          value={code}
          onChange={text => setCode(digitsOf(text, 6))}
          error={codeHint}
          placeholder="6 位验证码"
          aria-label="验证码"
          inputMode="numeric"
          autoComplete="one-time-code"
        />
        <Button
          variant="secondary"
          loading={busy === 'sending'}
          disabled={countdown.seconds > 0 || !captcha.solved}
          onClick={sendCode}
        >
          {countdown.seconds > 0 ? `${countdown.seconds}s 后重发` : '获取验证码'}
        </Button>
      </div>
      {isSent && !codeHint && <p className={styles.sent}>验证码已发送，请查收短信</p>}
    </ProofForm>
  );
}

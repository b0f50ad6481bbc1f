/*
 * Offers three ways to prove ownership of an account: password, SMS code or WeChat scan. Each way
 * ends in onVerified with the same kind of verification, so the parent needn't know which was
 * used. Password and SMS refusals share the failure banner at the bottom, while the WeChat part
 * shows its own failure next to the QR code.
 */
import { useState } from 'react';
import type { AccountVerification } from '@/common/bridge/accountApi';
import { Button } from '@/kit/controls/Button';
import { Tabs } from '@/kit/controls/Tabs';
import { TextField } from '@/kit/controls/TextField';
import { Banner } from '@/kit/status/Banner';
import { useCaptcha } from '../login/useCaptcha';
import { useCaptchaSiteKey } from '../login/useCaptchaSiteKey';
import { QrCode } from '../QrCode';
import { accountInspectService } from './accountInspectService';
import { ProofForm } from './ProofForm';
import { SmsCodeForm } from './SmsCodeForm';
import styles from './security.module.css';
import { useWeChatVerification } from './useWeChatVerification';

interface VerificationProps {
  onVerified(verification: AccountVerification): void;
}

function ByPassword({ onVerified, onFailure }: VerificationProps & { onFailure(message: string): void }) {
  const captcha = useCaptcha(useCaptchaSiteKey());
  const [account, setAccount] = useState('');
  const [password, setPassword] = useState('');
  const [isBusy, setBusy] = useState(false);
  async function verify() {
    setBusy(true);
    // The account name is trimmed, but the password is sent exactly as typed, since spaces may be
    // part of it.
    const answer = await accountInspectService.verifyByPassword(account.trim(), password, captcha.take());
    setBusy(false);
    // A success leaves the rest to the parent, and a refusal without words gets the general text.
    if (answer.success) onVerified(answer.data);
    else onFailure(answer.message || '验证失败');
  }
  return (
    <ProofForm captcha={captcha} isBusy={isBusy} submitLabel="验证" onSubmit={verify}>
      <TextField value={account} onChange={setAccount} placeholder="用户名、邮箱或手机号" aria-label="账号" />
      <TextField
        type="password"
        value={password}
        onChange={setPassword}
        placeholder="密码"
        aria-label="密码"
      />
    </ProofForm>
  );
}

function ByWeChat({ onVerified, onRefresh }: VerificationProps & { onRefresh(): void }) {
  // The hook gets onVerified directly, so a completed scan needs no button. A failure replaces the
  // hint and brings up the refresh button.
  const { qrUrl, failure } = useWeChatVerification(onVerified);
  return (
    <div className={styles.scan}>
      {qrUrl && <QrCode text={qrUrl} size={168} label="验证二维码" />}
      <p className={styles.hint}>{failure ?? (qrUrl ? '用那个账号绑定的微信扫码' : '正在生成二维码…')}</p>
      {failure && (
        <Button variant="secondary" onClick={onRefresh}>
          刷新二维码
        </Button>
      )}
    </div>
  );
}

/**
 * The const assertion keeps the values as literals, from which the type of the way state is
 * derived.
 */
const ways = [
  { value: 'password', label: '密码' },
  { value: 'sms', label: '短信' },
  { value: 'wechat', label: '微信扫码' },
] as const;

/** Proves that an account is the user's, without logging into it. */
export function Verification({ onVerified }: VerificationProps) {
  // Password is the starting tab because it is always offered; the WeChat tab is filtered out
  // where it isn't available.
  const [way, setWay] = useState<(typeof ways)[number]['value']>('password');
  const [failure, setFailure] = useState('');
  // Serves as the key of ByWeChat: raising it from 0 to 1 mounts the component anew, so its hook
  // starts again without the old failure.
  const [scans, setScans] = useState(0);
  // Passes a success on to the parent, yet returns the answer either way, because SmsCodeForm
  // needs it to report a refusal and to end its busy state.
  async function verifyBySms(phone: string, code: string) {
    const answer = await accountInspectService.verifyBySms(phone, code);
    if (answer.success) onVerified(answer.data);
    return answer;
  }
  return (
    <>
      <Tabs
        value={way}
        tabs={ways.filter(({ value }) => value !== 'wechat' || accountInspectService.isWeChatAvailable())}
        onChange={chosen => {
          setWay(chosen);
          // The failure belongs to the tab being left and would mislead under the new one.
          setFailure('');
        }}
      />
      {way === 'password' && <ByPassword onVerified={onVerified} onFailure={setFailure} />}
      {way === 'sms' && (
        <SmsCodeForm
          submitLabel="验证"
          submitFailure="验证失败"
          send={accountInspectService.sendSms}
          submit={verifyBySms}
          onFailure={setFailure}
        />
      )}
      {way === 'wechat' && (
        <ByWeChat key={scans} onVerified={onVerified} onRefresh={() => setScans(scans + 1)} />
      )}
      {failure && <Banner variant="err">{failure}</Banner>}
    </>
  );
}

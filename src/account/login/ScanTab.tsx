/*
 * Offers the two forms of the scan tab: one shows a QR code on the page, the other a button that
 * starts the WeChat authorisation. The login page picks one by `scanModeFor`. The first runs its
 * own session through `useScanLogin` and lays covers over the code as the status changes; the
 * second works on the state it is given.
 */
import { Lock, MessageCircleMore, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Spinner } from '@/kit/status/Loading';
import { QrCode } from '../QrCode';
import { AgreementRow, agreementPrompt, type Consent, lacksConsent } from './AgreementRow';
import { ErrorBox } from './ErrorBox';
import styles from './login.module.css';
import type { ScanLoginState } from './scanLogin';
import { useScanLogin } from './useScanLogin';
import type { useWeChatOAuthLogin } from './useWeChatOAuthLogin';

/**
 * A status without an entry gets no cover: 'pending' leaves the code bare to be scanned, and
 * 'loading' has its spinner instead.
 */
const overlayTexts: Partial<Record<ScanLoginState['status'], string>> = {
  scanned: '已扫描\n请在手机上确认',
  authorized: '请在手机上\n点击「确定登录」',
  expired: '二维码已过期',
  error: '加载失败',
};

/** Stands over a code that can't be scanned now, and says why. */
function Cover({ className, children }: { className?: string; children: ReactNode }) {
  // The fallback keeps the word "undefined" out of the class attribute.
  return <div className={`${styles.cover} ${className ?? ''}`}>{children}</div>;
}

export function ScanTab({ consent, onAuthSuccess }: { consent: Consent; onAuthSuccess: () => void }) {
  // `enabled` doesn't depend on the consent: the code may already be there while the consent is
  // missing, and the lock covers it until then.
  const { status, qrUrl, message, refresh } = useScanLogin({ onAuthSuccess, enabled: true });
  // The two endings that offer a new code. The lock gives way to them, as it would otherwise lie
  // over the refresh button.
  const isOver = status === 'expired' || status === 'error';
  // An error's own message comes first, and an empty one falls back to '加载失败'. For other statuses
  // the message is ignored, so 'scanned' shows its fixed text.
  const text = (status === 'error' && message) || overlayTexts[status];
  return (
    <div className={styles.scan}>
      <div className={styles.code} data-status={status}>
        {status === 'loading' && <Spinner size={24} />}
        {qrUrl && <QrCode text={qrUrl} />}
        {text && (
          <Cover>
            <p role="status">{text}</p>
            {isOver && (
              <Button size="sm" variant="secondary" iconLeft={<RotateCw size={14} />} onClick={refresh}>
                刷新二维码
              </Button>
            )}
          </Cover>
        )}
        {lacksConsent(consent) && !isOver && (
          <Cover className={styles.locked}>
            <Lock size={20} aria-hidden />
            <p>{'点击下方\n阅读用户协议后\n可扫描登录'}</p>
          </Cover>
        )}
      </div>
      <p className={styles.lead}>微信扫码 · 关注即登录</p>
      <p className={styles.hint}>新用户自动注册</p>
      <AgreementRow consent={consent} />
    </div>
  );
}

export function WeChatTab({
  consent,
  wechat,
}: {
  consent: Consent;
  wechat: ReturnType<typeof useWeChatOAuthLogin>;
}) {
  // The button is really disabled here, unlike `WeChatButton`, since the agreement row stands
  // right below it; the title names what is missing.
  const isHeld = lacksConsent(consent);
  return (
    <div className={styles.scan}>
      <span className={styles.badge}>
        <MessageCircleMore size={32} aria-hidden />
      </span>
      <p className={styles.lead}>微信扫码登录</p>
      <p className={styles.hint}>使用微信扫一扫登录，新用户自动注册</p>
      <Button
        size="lg"
        className={styles.wide}
        loading={wechat.loading}
        disabled={isHeld}
        title={isHeld ? agreementPrompt : undefined}
        onClick={wechat.login}
      >
        微信扫码登录
      </Button>
      <ErrorBox text={wechat.error} />
      <AgreementRow consent={consent} />
    </div>
  );
}

import { useNow } from '@/kit/useNow';
import { QrCode } from '../../QrCode';
import type { Payment } from './checkout';
import styles from './topup.module.css';

const formatCountdown = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

export function TopupQrPayment({ payment, symbol }: { payment: Payment; symbol: string }) {
  const secondsLeft = Math.max(0, Math.round((payment.expiresAt - useNow(1000)) / 1000));
  return (
    <div className={styles.scene}>
      <div className={styles.code}>
        <QrCode text={payment.order.qr_code} label="支付二维码" />
      </div>
      <p className={styles.due}>
        应付：<strong>{symbol + payment.money}</strong>
      </p>
      <p className={styles.note}>请用微信 / 支付宝 / 云闪付 扫码支付 · 剩余 {formatCountdown(secondsLeft)}</p>
    </div>
  );
}

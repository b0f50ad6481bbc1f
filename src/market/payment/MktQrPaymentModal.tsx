import { useEffect, useEffectEvent, useState } from 'react';
import { QrCode } from '@/account/QrCode';
import { minutesText } from '@/common/timeTexts';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import type { MktPaymentRequest, PaymentState } from '../records';
import { followPayment, type PaymentEnd } from './followPayment';
import styles from './payment.module.css';

interface MktQrPaymentModalProps {
  payment: MktPaymentRequest;
  amountLabel?: string;
  poll(): Promise<PaymentState>;
  onPaid(): void;
  onFailed(message?: string, code?: string): void;
  onCancel(): void;
  intervalMs?: number;
  sub?: boolean;
}

/** A code to pay by phone. It closes by itself when the marketplace has confirmed the payment. */
export function MktQrPaymentModal(props: MktQrPaymentModalProps) {
  const { payment, amountLabel, poll, onPaid, onFailed, onCancel, intervalMs = 2500, sub } = props;
  const validSeconds = Number(payment.pay_valid_time) || 0;
  const [secondsLeft, setSecondsLeft] = useState(validSeconds);

  const end = useEffectEvent((how: PaymentEnd) => {
    if (how === 'paid') onPaid();
    if (how === 'failed') onFailed('支付未完成', 'MKT_PAYMENT_FAILED');
    if (how === 'expired') onFailed('支付超时，请重新发起', 'MKT_PAYMENT_EXPIRED');
    if (how === 'unknown') onFailed('暂时无法查询支付结果，请检查网络后刷新确认', 'MKT_PAYMENT_UNKNOWN');
  });
  useEffect(() => {
    const closing = new AbortController();
    setSecondsLeft(validSeconds);
    followPayment({
      validSeconds,
      poll,
      intervalMs,
      onTick: setSecondsLeft,
      signal: closing.signal,
    }).then(end, () => {});
    return () => closing.abort();
  }, [validSeconds, poll, intervalMs]);

  return (
    <Modal
      open
      sub={sub}
      onClose={onCancel}
      title="扫码支付"
      width={360}
      footer={
        <Button variant="ghost" onClick={onCancel}>
          取消并返回
        </Button>
      }
    >
      <div className={styles.scene}>
        {amountLabel && <strong className={styles.amount}>{amountLabel}</strong>}
        <div className={styles.code}>
          <QrCode text={payment.qr_code} label="支付二维码" />
        </div>
        <p className="cx-second">
          请用手机扫码完成支付，支付完成后将自动确认（约 {minutesText(Math.floor(secondsLeft))} 内有效）。
        </p>
      </div>
    </Modal>
  );
}

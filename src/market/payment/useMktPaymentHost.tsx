import { useEffect, useRef, useState } from 'react';
import type { MktPaymentRequest } from '../records';
import { type MktPaymentContext, paymentError, setMktPaymentHandler } from './handlers';
import { MktQrPaymentModal } from './MktQrPaymentModal';

interface PendingPayment {
  payment: MktPaymentRequest;
  context: MktPaymentContext;
  resolve(): void;
  reject(error: Error): void;
}

/** While the screen is open it takes the payments of `payWithMktHandler`. It renders `paymentNode`. */
export function useMktPaymentHost({ sub = false } = {}) {
  // Read at once: a second payment of the same turn must find the first.
  const pending = useRef<PendingPayment>(undefined);
  const [shown, setShown] = useState<PendingPayment>();

  useEffect(() => {
    const token = setMktPaymentHandler(
      (payment, context) =>
        new Promise((resolve, reject) => {
          if (pending.current) {
            return reject(paymentError('已有一笔支付正在进行，请先完成或取消当前支付', 'MKT_PAYMENT_BUSY'));
          }
          pending.current = { payment, context, resolve, reject };
          setShown(pending.current);
        }),
    );
    return () => {
      setMktPaymentHandler(null, token);
      pending.current?.reject(paymentError('支付已取消', 'MKT_PAYMENT_CANCELLED'));
      pending.current = undefined;
    };
  }, []);

  function settle(end: (ended: PendingPayment) => void) {
    const ended = pending.current;
    pending.current = undefined;
    setShown(undefined);
    if (ended) end(ended);
  }
  const paymentNode = shown && (
    <MktQrPaymentModal
      payment={shown.payment}
      amountLabel={shown.context.amountLabel}
      poll={shown.context.poll}
      sub={sub}
      onPaid={() => settle(({ resolve }) => resolve())}
      onFailed={(message = '支付未完成', code) => settle(({ reject }) => reject(paymentError(message, code)))}
      onCancel={() => settle(({ reject }) => reject(paymentError('已取消支付', 'MKT_PAYMENT_CANCELLED')))}
    />
  );
  return { paymentNode, hasPending: shown !== undefined };
}

import { wait } from '@/common/async';
import type { TopupOrder } from '@/common/bridge/paymentApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isAuthError } from '../../siteRequests';
import type { AmountSelection } from './amounts';
import type { paymentService } from './paymentService';

const log = createLog('paymentService');

const pollMs = 2000;

export interface Payment {
  step: 'paying';
  order: TopupOrder;
  /** What the site has quoted. */
  money: string;
  /** Epoch milliseconds. */
  expiresAt: number;
}

export type CheckoutState =
  | { step: 'idle' | 'submitting' | 'success' | 'expired' | 'loggedOut' }
  | { step: 'failed'; message: string }
  | Payment;

export interface CheckoutTools {
  payments: Pick<typeof paymentService, 'quoteEpayAmount' | 'lakalaPay' | 'lakalaQueryOrder'>;
  /** Asks whether another price than the one shown is fine. */
  confirmPrice(shown: string, quoted: string): Promise<boolean>;
  onPayment(payment: Payment): void;
  /** The dialog has closed: nothing more is ordered or asked. */
  signal: AbortSignal;
}

const orderFailures: Record<string, string> = {
  PAY_FAILED: '支付未成功，请重新下单',
  CLOSED: '订单已关闭，请重新下单',
  CANCELLED: '支付已取消',
  REFUNDED: '订单已退款',
};

const describeOrderFailure = (status = '') =>
  orderFailures[status] ?? `支付失败${status && `（${status}）`}，请重新下单`;

/** The order is asked for once more when its time is up: a payment of the last second counts. */
async function followOrder(
  { order, expiresAt }: Payment,
  { payments, signal }: CheckoutTools,
): Promise<CheckoutState> {
  for (;;) {
    const state = await payments.lakalaQueryOrder(order.trade_no).catch(error => {
      log.warn('tick error:', error);
      return undefined;
    });
    if (state?.status === 'success') return { step: 'success' };
    if (state?.status === 'failed' && state.order_status !== 'EXPIRED') {
      return { step: 'failed', message: describeOrderFailure(state.order_status) };
    }
    if (state?.status === 'failed' || Date.now() >= expiresAt) return { step: 'expired' };
    await wait(pollMs, signal);
  }
}

/** One top-up from the quote to its end, which it answers. It places at most one order. */
export async function checkOut(
  { amount, estimatedMoney }: AmountSelection,
  tools: CheckoutTools,
): Promise<CheckoutState> {
  const { payments, confirmPrice, onPayment, signal } = tools;
  try {
    const quote = Number((await payments.quoteEpayAmount(amount)).money);
    if (!Number.isFinite(quote)) return { step: 'failed', message: '下单失败' };
    const money = quote.toFixed(2);
    signal.throwIfAborted();
    if (money !== estimatedMoney && !(await confirmPrice(estimatedMoney, money))) return { step: 'idle' };
    signal.throwIfAborted();
    const order = await payments.lakalaPay(amount);
    signal.throwIfAborted();
    const payment: Payment = {
      step: 'paying',
      order,
      money,
      expiresAt: Date.now() + order.pay_valid_time * 1000,
    };
    onPayment(payment);
    return await followOrder(payment, tools);
  } catch (error) {
    if (signal.aborted) return { step: 'idle' };
    return isAuthError(error)
      ? { step: 'loggedOut' }
      : { step: 'failed', message: errorMessage(error, '下单失败') };
  }
}

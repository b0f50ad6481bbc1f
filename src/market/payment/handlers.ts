import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { MktPaymentRequest, PaymentState } from '../records';

const log = createLog('mkt/payment');

export interface MktPaymentContext {
  /** Shown large. */
  amountLabel?: string;
  /** Asks the marketplace how the order or the bid stands. */
  poll(): Promise<PaymentState>;
}

/** Settles with the payment: it fails unless the marketplace has confirmed it. */
export type MktPaymentHandler = (payment: MktPaymentRequest, context: MktPaymentContext) => Promise<void>;

export const paymentError = (message: string, code?: string): Error & { code?: string } =>
  Object.assign(new Error(message), { code });

/** Screens that can show a payment, the topmost last. */
let layers: { token: symbol; handler: MktPaymentHandler }[] = [];

/** Puts a handler on top and answers its token; without one, takes the token's handler away. */
export function setMktPaymentHandler(handler: MktPaymentHandler): symbol;
export function setMktPaymentHandler(handler: null, token?: symbol): undefined;
export function setMktPaymentHandler(handler: MktPaymentHandler | null, token?: symbol): symbol | undefined {
  if (handler) {
    const layer = { token: Symbol('mktPaymentHandler'), handler };
    layers.push(layer);
    return layer.token;
  }
  const top = layers.at(-1);
  if (!top) return undefined;
  if (!token && layers.length > 1) {
    log.warn(
      'setMktPaymentHandler(null) 未带注册时返回的 token，且栈深 > 1：按位置弹出栈顶可能误伤别的层的 handler。调用方应升级为持有 token 再注销。',
    );
  }
  const removed = token ? layers.find(layer => layer.token === token) : top;
  if (!removed) {
    log.warn('注销时找不到对应 token 的条目（可能已被移除，或 token 不匹配）');
  } else if (removed !== top) {
    log.warn(
      '乱序注销：被移除的 handler 不在栈顶（还有更晚注册、尚未注销的一层）。已按身份精确移除，未影响仍在生效的那一层。',
    );
  }
  layers = layers.filter(layer => layer !== removed);
  return undefined;
}

/** Asked before anything is ordered. */
export const hasMktPaymentHandler = (): boolean => layers.length > 0;

/** Shows the code of an order or a bid, and waits until it is paid. */
export async function payWithMktHandler(
  payment: MktPaymentRequest | null | undefined,
  context: MktPaymentContext,
): Promise<void> {
  if (!isRecord(payment)) {
    throw paymentError('没有收到支付信息，本次出价未完成付款，请重试', 'MKT_PAYMENT_PARAMS_MISSING');
  }
  const top = layers.at(-1);
  if (!top) throw paymentError('交易支付通道尚未接入，本次出价未完成付款', 'MKT_PAYMENT_CHANNEL_UNAVAILABLE');
  await top.handler(payment, context);
}

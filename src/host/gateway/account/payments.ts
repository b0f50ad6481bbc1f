/*
 * Registers the channels for the site's status, its agreements, top-up quotes, payments and order
 * queries. Each handler only picks a path and arguments for `pay`, which sends the request, adds
 * cookies when a session is given, and returns status and body together. Failures are returned as
 * answers as well, so a page handles one shape throughout.
 */
import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import type { PaymentAnswer } from '@/common/bridge/paymentApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../../channels';
import { credentials } from '../accountCall';
import type { Gateway } from '../gateway';

const log = createLog('payment');

type Session = [accountId: string, cookieHeader: string];

/** The account site's status, its agreements, and topping up. */
export function registerPaymentHandlers(
  channels: ChannelRegistry,
  { gatewayRequest }: Pick<Gateway, 'gatewayRequest'>,
): void {
  /** The site's answer as it came; status 0 when none arrived. */
  async function pay<Data>(
    tag: string,
    path: string,
    session?: Session,
    body?: Record<string, unknown>,
  ): Promise<PaymentAnswer<Data>> {
    // `session` and `body` are both optional and shape the request: a body makes it a POST with a
    // JSON content type, none makes it a GET.
    try {
      const answer = await gatewayRequest({
        path,
        method: body ? 'POST' : 'GET',
        headers: {
          Accept: 'application/json',
          ...(session && credentials.cookie(...session)),
          ...(body && { 'Content-Type': 'application/json' }),
        },
        body: body && JSON.stringify(body),
      });
      // The cast checks nothing at run time; `Data` is the caller's expectation of the body.
      return answer as PaymentAnswer<Data>;
    } catch (error) {
      log.warn(`${tag} 请求失败:`, error);
      // With status 0 a payment's outcome is unknown: the request may have reached the site before
      // the connection failed.
      return { statusCode: 0, body: { success: false, message: friendlyAccountError(errorMessage(error)) } };
    }
  }

  // Encoding keeps an order number inside its own parameter: `a&b=1` becomes `trade_no=a%26b%3D1`.
  const tradeQuery = (tradeNo: string) => new URLSearchParams({ trade_no: tradeNo });

  channels.handle('paymentGetStatus', () => pay('get-status', '/api/status'));
  channels.handle('paymentGetTopupInfo', (...session) =>
    pay('get-topup-info', '/api/user/topup/info', session),
  );
  channels.handle('paymentQuoteAmount', (accountId, cookieHeader, amount) =>
    pay('quote-amount', '/api/user/amount', [accountId, cookieHeader], { amount }),
  );
  channels.handle('paymentCmbPay', (accountId, cookieHeader, amount) =>
    pay('cmb-pay', '/api/user/cmb/pay', [accountId, cookieHeader], { amount }),
  );
  channels.handle('paymentCmbOrderQuery', (accountId, cookieHeader, tradeNo) =>
    pay('cmb-order-query', `/api/user/cmb/order?${tradeQuery(tradeNo)}`, [accountId, cookieHeader]),
  );
  channels.handle('paymentLakalaPay', (accountId, cookieHeader, amount) =>
    pay('lakala-pay', '/api/user/lakala/pay', [accountId, cookieHeader], { amount }),
  );
  channels.handle('paymentLakalaOrderQuery', (accountId, cookieHeader, tradeNo) =>
    pay('lakala-order-query', `/api/user/lakala/order?${tradeQuery(tradeNo)}`, [accountId, cookieHeader]),
  );
  // Every type other than `user` gets the privacy policy. No session is passed, so the agreements
  // are fetched without account headers.
  channels.handle('legalGetAgreement', type =>
    pay('get-agreement', type === 'user' ? '/api/user-agreement' : '/api/privacy-policy'),
  );
  log.info('handlers registered');
}

import { serverNow } from '@/platform/serverClock';
import { formatFen } from '../../formats';
import { payWithMktHandler } from '../../payment/handlers';
import type { MktOwnBid, MktPaymentRequest } from '../../records';
import { fetchOwnBid } from '../../requests/trade';

/** Shows the code of a bid until it is paid. No code outlives its auction. */
export function payBid(bid: MktOwnBid, payment: MktPaymentRequest | null): Promise<void> {
  const secondsLeft = Math.max(0, Math.floor((Date.parse(bid.ends_at) - serverNow()) / 1000));
  const request = payment && {
    ...payment,
    pay_valid_time: Math.min(payment.pay_valid_time, secondsLeft),
  };
  return payWithMktHandler(request, {
    // A raise costs the difference only.
    amountLabel: formatFen(bid.payment?.amount ?? bid.amount),
    async poll() {
      const { payment: latest, payment_status } = await fetchOwnBid(bid.id);
      // The user has bid anew in another window: this code isn't the bid's any more.
      return latest && latest.qr_code !== payment?.qr_code ? 'failed' : payment_status;
    },
  });
}

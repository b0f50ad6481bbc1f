import { afterEach, expect, test, vi } from 'vitest';
import type { MktOwnBid, PaymentState } from '../records';
import { fetchOwnBid } from '../requests/trade';
import { payBid } from '../trade/bidding/payBid';
import { followPayment } from './followPayment';
import { type MktPaymentHandler, payWithMktHandler, setMktPaymentHandler } from './handlers';

vi.mock('../requests/trade');
afterEach(() => vi.useRealTimers());

/** How a payment whose code is valid for ten seconds ends; each answer of the marketplace takes its turn. */
async function endOf(answers: (PaymentState | Error)[], signal = new AbortController().signal) {
  vi.useFakeTimers();
  const poll = vi.fn(async () => {
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (answer instanceof Error) throw answer;
    return answer as PaymentState;
  });
  const end = followPayment({ validSeconds: 10, poll, onTick() {}, intervalMs: 2500, signal });
  await vi.advanceTimersByTimeAsync(60_000);
  return [await end, poll.mock.calls.length];
}

const offline = new Error('offline');

test.each<[string, (PaymentState | Error)[], string, number]>([
  ['paid after a while', ['pending', offline, 'paid'], 'paid', 3],
  ['paid in the last second', ['pending', 'pending', 'pending', 'paid'], 'paid', 4],
  ['never paid', ['pending'], 'expired', 4],
  ['paid while the network was away', [offline, offline, offline, offline, offline, 'paid'], 'paid', 6],
])('a payment that was %s', async (_, answers, end, asked) => {
  expect(await endOf(answers)).toEqual([end, asked]);
});

test('nobody is told that a payment has expired when nobody knows', async () => {
  expect((await endOf([offline]))[0]).toBe('unknown');
});

test('the topmost screen takes the payments, whichever leaves first', async () => {
  const taken: string[] = [];
  const take = (name: string) => setMktPaymentHandler(async () => void taken.push(name));
  const pay = () => payWithMktHandler({ qr_code: 'code', pay_valid_time: 10 }, { poll: async () => 'paid' });
  await expect(pay()).rejects.toMatchObject({ code: 'MKT_PAYMENT_CHANNEL_UNAVAILABLE' });
  const [hub, detail] = [take('hub'), take('detail')];
  await pay();
  setMktPaymentHandler(null, hub);
  await pay();
  setMktPaymentHandler(null, detail);
  expect(taken).toEqual(['detail', 'detail']);
  await expect(payWithMktHandler(null, { poll: async () => 'paid' })).rejects.toMatchObject({
    code: 'MKT_PAYMENT_PARAMS_MISSING',
  });
});

test('the code of a bid ends when another window has bid anew', async () => {
  const show = vi.fn<MktPaymentHandler>();
  const token = setMktPaymentHandler(show);
  const payment = { qr_code: 'first', pay_valid_time: 10, amount: 1 };
  const bid = { id: 'bid', ends_at: '2099-01-01', payment, payment_status: 'pending' } as MktOwnBid;
  await payBid(bid, payment);
  setMktPaymentHandler(null, token);
  const { poll } = show.mock.lastCall?.[1] ?? {};
  vi.mocked(fetchOwnBid).mockResolvedValueOnce(bid);
  expect(await poll?.()).toBe('pending');
  vi.mocked(fetchOwnBid).mockResolvedValueOnce({ ...bid, payment: { ...payment, qr_code: 'second' } });
  expect(await poll?.()).toBe('failed');
});

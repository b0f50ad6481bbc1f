import { afterEach, expect, test, vi } from 'vitest';
import { AccountApiError } from '../../siteRequests';
import { describeDiscount, selectAmount } from './amounts';
import { type CheckoutTools, checkOut } from './checkout';

const prices = { unitPrice: 1, discount: { 50: 0.9 } };

function setUp(quote = '45') {
  const closing = new AbortController();
  const payments = {
    quoteEpayAmount: vi.fn(async () => ({ money: quote })),
    lakalaPay: vi.fn(async () => ({ trade_no: 'T1', qr_code: 'code', pay_valid_time: 4 })),
    lakalaQueryOrder: vi.fn<CheckoutTools['payments']['lakalaQueryOrder']>(async () => ({
      status: 'success',
    })),
  };
  const tools = {
    payments,
    confirmPrice: vi.fn(async () => true),
    onPayment: vi.fn(),
    signal: closing.signal,
  };
  return { ...payments, ...tools, closing, run: () => checkOut(selectAmount(50, prices), tools) };
}

afterEach(() => vi.useRealTimers());

test('only presets are discounted, and only whole amounts are ordered', () => {
  expect([50, '50', '12.7', '0', '很多'].map(choice => Object.values(selectAmount(choice, prices)))).toEqual([
    [50, '45.00'],
    [50, '50.00'],
    [12, '12.00'],
    [0, '0.00'],
    [0, '0.00'],
  ]);
  expect(describeDiscount(50, prices)).toEqual({ saved: '5.00', badge: '9折' });
});

test('another price is ordered only when the user agrees, and is then the one shown', async () => {
  const { run, confirmPrice, lakalaPay, onPayment } = setUp('44.99');
  confirmPrice.mockResolvedValueOnce(false);
  expect(await run()).toEqual({ step: 'idle' });
  expect(lakalaPay).not.toHaveBeenCalled();
  expect(await run()).toEqual({ step: 'success' });
  expect(onPayment.mock.lastCall).toMatchObject([{ money: '44.99' }]);
});

test('nothing is ordered once the dialog has closed', async () => {
  const { run, closing, lakalaPay } = setUp();
  const end = run();
  closing.abort();
  await end;
  expect(lakalaPay).not.toHaveBeenCalled();
});

test('failing queries do not end the wait, the order’s time does', async () => {
  vi.useFakeTimers();
  const { run, lakalaQueryOrder } = setUp();
  lakalaQueryOrder.mockRejectedValue(new Error('offline'));
  const end = run();
  await vi.advanceTimersByTimeAsync(4000);
  expect(await end).toEqual({ step: 'expired' });
  expect(lakalaQueryOrder).toHaveBeenCalledTimes(3);
});

test('a lost login is told from a refused order', async () => {
  const { run, lakalaPay } = setUp();
  lakalaPay.mockRejectedValueOnce(new AccountApiError('会话已过期', 'AUTH'));
  expect(await run()).toEqual({ step: 'loggedOut' });
  lakalaPay.mockRejectedValueOnce(new AccountApiError('通道维护中', 'BUSINESS'));
  expect(await run()).toEqual({ step: 'failed', message: '通道维护中' });
});

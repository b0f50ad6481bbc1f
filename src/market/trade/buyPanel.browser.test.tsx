/*
 * Drives the buy panel through a payment whose outcome is lost. The payment handler itself makes
 * the order query fail, so the panel must offer to go on paying instead of calling the order
 * unpaid. Once the query answers again, the panel must notice the payment without another click.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { paymentError, setMktPaymentHandler } from '../payment/handlers';
import type { MktWorkDetail } from '../records';
import { fetchOrderState, orderWork } from '../requests/trade';
import { BuyPanel } from './BuyPanel';

vi.mock('../requests/trade');
// The handler is kept outside the component, so without this it would carry over into a later
// test.
afterEach(() => setMktPaymentHandler(null));

test('an order that nobody can be asked about is not called unpaid, and a payment shows by itself', async () => {
  const asked = vi.mocked(fetchOrderState).mockResolvedValue('failed');
  vi.mocked(orderWork).mockResolvedValue({ payment: { qr_code: 'code', pay_valid_time: 10 } });
  // Up to this point the query answers 'failed'; the handler turns that into a rejection before it
  // throws, so the panel can't learn the order's state.
  setMktPaymentHandler(async () => {
    asked.mockRejectedValue(new Error('offline'));
    throw paymentError('暂时无法查询支付结果，请检查网络后刷新确认');
  });
  const refresh = vi.fn(async () => {});
  const detail = { id: 'work', mode: 'image', price: 100 } as MktWorkDetail;
  await render(
    <>
      <BuyPanel detail={detail} refresh={refresh} refreshError={null} />
      <GlobalConfirmHost />
    </>,
  );
  await page.getByRole('button', { name: '立即购买' }).click();
  await page.getByRole('button', { name: '去付款' }).click();
  await expect.element(page.getByText('暂时无法查询支付结果')).toBeVisible();
  await expect.element(page.getByRole('button', { name: '继续支付' })).toBeEnabled();
  expect(page.getByText('订单没有付款').query()).toBeNull();

  asked.mockResolvedValue('paid');
  // Nothing is clicked after the answer becomes 'paid', so the second refresh has to come from the
  // panel itself.
  await expect.poll(() => refresh.mock.calls.length, { timeout: 10_000 }).toBe(2);
});

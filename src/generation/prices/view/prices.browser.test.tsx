import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { QuoteRequest } from '@/models/contract/videoAdapter';
import type { QuoteItem } from '../quotes/records';
import { requestPriceQuote } from '../quotes/requestPriceQuote';
import { computePriceDisplay, type PriceDisplay } from '../table/priceDisplay';
import { parsePriceTable } from '../table/priceTable';
import { PricePill } from './PricePill';
import { PriceTag } from './PriceTag';

const features = vi.hoisted(() => ({ areQuotesOn: true }));
vi.mock('@/platform/features/FeatureConfigProvider', () => ({ useFeature: () => features.areQuotesOn }));
vi.mock('../quotes/requestPriceQuote', () => ({
  requestPriceQuote: vi.fn(async ({ body }: QuoteRequest) => ({
    result: { amount: Number(body.duration) / 10, exact: false },
    cacheable: true,
  })),
}));

afterEach(() => {
  features.areQuotesOn = true;
  vi.clearAllMocks();
});

const tag = (duration: number, quoteHold = false) => {
  const request: QuoteRequest = { path: '/v1/videos', method: 'POST', body: { duration } };
  const quote: QuoteItem = { modelId: 'film', request, multiplier: 2, unit: '条' };
  return (
    <div style={{ padding: '200px 300px 0' }}>
      <PriceTag modelId="film" quote={quote} quoteHold={quoteHold} />
    </div>
  );
};

test('a quote follows the settings, and the last total stays while the next is on its way', async () => {
  const screen = await render(tag(5));
  const price = page.getByRole('button', { name: '≈¥1.00' });
  await expect.element(price).toBeVisible();
  // What was over it has closed, below a pointer that rests.
  price.element().dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
  await new Promise(requestAnimationFrame);
  expect(page.getByRole('dialog').elements()).toEqual([]);
  await price.hover();
  await expect
    .element(page.getByRole('dialog'))
    .toHaveTextContent('¥0.50 × 2 条按实际用量结算，可能略有差异');

  await screen.rerender(tag(8, true));
  await expect.element(page.getByText('≈¥1.00')).toHaveAttribute('aria-busy', 'true');
  await screen.rerender(tag(10));
  await expect.element(page.getByRole('button', { name: '≈¥2.00' })).toBeVisible();
  await screen.rerender(tag(5));
  expect(screen.container.textContent).toContain('≈¥1.00');
  expect(requestPriceQuote).toHaveBeenCalledTimes(2);
});

test('with quotes switched off and no price in the table, nothing is shown', async () => {
  features.areQuotesOn = false;
  expect((await render(tag(7))).container.textContent).toBe('');
});

test("the table's price shows its tiers; inside a run button it leaves the click to that, but not one in its details", async () => {
  const tiers = [5, 10].map(duration => ({
    label: `${duration} 秒`,
    when: { duration },
    min: duration / 10,
  }));
  const table = parsePriceTable({ data: [{ model_name: 'film', unit: '条', tiers }] });
  const display = computePriceDisplay({
    table,
    modelId: 'film',
    matchParams: { duration: 10 },
  }) as PriceDisplay;
  const run = vi.fn();
  await render(
    <button type="button" onClick={run} style={{ margin: '250px 0 0 300px' }}>
      <PricePill display={display} recommend={{ enabled: true, title: '推荐', content: '先用低价模型' }} />
    </button>,
  );
  await page.getByText('≈¥1.00/条').click();
  expect(run).toHaveBeenCalledTimes(1);
  await expect.element(page.getByRole('dialog')).toHaveTextContent('5 秒¥0.50/条10 秒当前¥1.00/条');
  await page.getByText('点击查看完整推荐 ›').click();
  await expect.element(page.getByText('先用低价模型')).toBeVisible();
  expect(run).toHaveBeenCalledTimes(1);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

/*
 * Checks the path of a price from the cache through the watcher to the text on screen. A mocked
 * `ask` stands for the gateway, and its call count shows when the cache or the watcher really
 * asked. Fake timers drive the pause, the retry and the expiry, so the cases depend on exact
 * milliseconds.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { QuoteRequest } from '@/models/contract/videoAdapter';
import { createQuoteCache } from './quoteCache';
import { formatQuoteBreakdown, formatQuoteTotal, sumQuotes } from './quoteSum';
import type { QuoteSum, QuoteUnit } from './records';
import type { QuoteAnswer } from './requestPriceQuote';
import { watchQuotes } from './watchQuotes';

const request = (body: Record<string, unknown> = {}): QuoteRequest => ({
  path: '/v1/x',
  method: 'POST',
  body,
});
const quote = { amount: 0.2, exact: true };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The cache reads `account.key` at each call, so a test switches accounts by assigning to it.
 */
function gateway(answer: QuoteAnswer = { result: quote, cacheable: true }) {
  const account = { key: 'first' };
  const ask = vi.fn(async () => answer);
  return { ask, account, cache: createQuoteCache(ask, () => account.key) };
}

it('asks once for equal requests, and again with another key, after a while, or once pushed out', async () => {
  const { ask, account, cache } = gateway();
  const asked = request({ a: 1, b: { c: 1, d: 2 } });
  await Promise.all([cache.lookUp(asked), cache.lookUp(request({ b: { d: 2, c: 1 }, a: 1 }))]);
  expect(ask).toHaveBeenCalledTimes(1);
  account.key = 'second';
  expect(cache.settled(asked)).toBeUndefined();
  await cache.lookUp(asked);
  vi.advanceTimersByTime(5 * 60_000);
  // An entry must be younger than the lifetime, so at exactly five minutes it is gone; this call
  // also removes it from the map.
  expect(cache.settled(asked)).toBeUndefined();
  // The entry of the first key is still in the map, so request 199 makes 201 entries and pushes
  // that one out. Request 200 then pushes out request 0, while request 1 stays.
  for (let index = 0; index <= 200; index++) await cache.lookUp(request({ index }));
  expect([0, 1].map(index => cache.settled(request({ index }))?.result)).toEqual([undefined, quote]);
});

it.each([
  ['a passing failure is tried once more, and again on request', false, [1, 2, 2, 3]],
  ['a final refusal is not', true, [1, 1, 1, 1]],
])('%s', async (_, cacheable, expected) => {
  const { ask, cache } = gateway({ cacheable });
  const watch = watchQuotes([request()], () => {}, cache);
  const callsAfter = (ms: number) => vi.advanceTimersByTimeAsync(ms).then(() => ask.mock.calls.length);
  // The pause ends at 300 ms and the retry follows 3000 ms later; the next minute shows that no
  // second retry comes. A refusal that is cacheable counts as settled, so neither the retry nor
  // `refresh` asks again.
  const calls = [await callsAfter(300), await callsAfter(3000), await callsAfter(60_000)];
  watch.refresh();
  expect([...calls, await callsAfter(60_000)]).toEqual(expected);
});

it('drops the answer to settings that have changed meanwhile', async () => {
  const { ask, cache } = gateway();
  ask.mockImplementation(
    () => new Promise(resolve => setTimeout(resolve, 1000, { result: quote, cacheable: true })),
  );
  const onQuotes = vi.fn();
  const watch = watchQuotes([request()], onQuotes, cache);
  await vi.advanceTimersByTimeAsync(500);
  // The call began at 300 ms and would answer at 1300 ms. Stopping can't take it back, so the
  // watcher has to drop the answer when it arrives.
  watch.stop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(onQuotes).not.toHaveBeenCalled();
});

it('adds up a run, and shows no part of a price as the whole', () => {
  const item = (multiplier: number, unit: QuoteUnit) => ({
    modelId: 'm',
    request: request(),
    multiplier,
    unit,
  });
  const shown = (...args: Parameters<typeof sumQuotes>) =>
    [formatQuoteTotal, formatQuoteBreakdown].map(format => format(sumQuotes(...args) as QuoteSum));
  expect(shown([item(3, '张')], [quote])).toEqual(['¥0.60', '¥0.20 × 3 张']);
  expect(shown([item(4, '张'), item(1, '张')], [quote, { amount: 0.5, exact: false }])).toEqual([
    '≈¥1.30',
    '共 5 张',
  ]);
  // The quote itself is exact; the item's `isRough` alone brings the sign.
  expect(shown([{ ...item(1, '段'), isRough: true }], [quote])[0]).toBe('≈¥0.20');
  expect(shown([item(4, '张'), item(1, '条')], [quote, quote])[1]).toBe('共 2 步');
  expect(sumQuotes([item(1, '张'), item(1, '张')], [quote, undefined])).toEqual({ status: 'unavailable' });
});

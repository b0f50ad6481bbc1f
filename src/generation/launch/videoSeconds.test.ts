import { expect, test, vi } from 'vitest';
import { measureVideoSeconds, videoQuotePolicy } from './videoSeconds';

test('clips are measured once, but an unreadable one again; it is skipped unless all are required', async () => {
  const measure = vi.fn(async (url: string) => (url === 'broken' ? undefined : 4));
  expect(await measureVideoSeconds(['a', 'broken', 'b'], measure)).toBe(8);
  expect(await measureVideoSeconds(['a', 'broken'], measure, true)).toBeUndefined();
  expect(measure.mock.calls.flat()).toEqual(['a', 'broken', 'b', 'broken']);
});

test('only models that take videos in are priced by them', () => {
  const ids = ['parlo-kling-std', 'parlo-kling-2-5-turbo', 'parlo-seedance-2-0', 'parlo-wan-2-6'];
  expect(ids.map(videoQuotePolicy)).toEqual([{ maxClips: 1 }, undefined, {}, undefined]);
});

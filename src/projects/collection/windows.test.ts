/*
 * Plays several browser windows in one page by loading the module afresh for each, so that the
 * copies question one another over a real BroadcastChannel and count themselves through a stubbed
 * list of locks.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

/** Each has its own memory; databases and settings are empty. */
async function openWindow(held: string) {
  // Without this the import would return the same instance, with one set of readers for all.
  vi.resetModules();
  const page = await import('./mediaReferences');
  page.joinMediaReferences(() => held);
  return page;
}

test('a clean-up knows what every window holds, and is called off when one is silent', async () => {
  const held: { name: string }[] = [];
  const request = async (name: string) => void held.push({ name });
  vi.stubGlobal('navigator', { locks: { request, query: async () => ({ held }) } });
  vi.stubGlobal('localStorage', {});
  vi.stubGlobal('indexedDB', { databases: async () => [] });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });

  await openWindow('asset:///undone.png');
  await openWindow('asset:///copied.png');
  const { collectMediaReferences } = await openWindow('asset:///own.png');
  const all = ['asset:///copied.png', 'asset:///own.png', 'asset:///undone.png'];
  expect((await collectMediaReferences()).sort()).toEqual(all);

  // A fourth lock with no window behind it: the asker expects three answers and gets two.
  held.push({ name: held[0]?.name ?? '' });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const refused = expect(collectMediaReferences()).rejects.toThrow('没有回应');
  await vi.advanceTimersByTimeAsync(10_000);
  await refused;
});

/*
 * Tests the page's side of the bridge over a real `MessageChannel`, with the test playing the host
 * by posting raw frames. Covered are the matching of answers to calls, event handlers that throw,
 * and the reply to a close request for each outcome of saving.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { bridgeErrorMessage, createBridgeClient } from './bridgeClient';
import { answerCloseRequest } from './closing';

function connect() {
  const { port1, port2: host } = new MessageChannel();
  onTestFinished(() => host.close());
  return { bridge: createBridgeClient(port1), host };
}

test('answers find their calls in any order, and a late one finds none', async () => {
  const { bridge, host } = connect();
  // Takes id 1 and gives up, so the two calls below have ids 2 and 3.
  await expect(bridge.call('assets.list', {}, { timeoutMs: 1 })).rejects.toThrow(
    '[TIMEOUT] 桥调用 assets.list 超过 1ms 未回应',
  );
  const calls = [
    bridge.call('assets.fetch', { id: 'a' }).catch(bridgeErrorMessage),
    bridge.call('assets.list', {}),
  ];
  // Frames that aren't objects must be passed over, not throw in the listener.
  host.postMessage(null);
  host.postMessage({ kind: 'res', id: 1, ok: true, result: 'late' });
  host.postMessage({ kind: 'res', id: 3, ok: true, result: 'list' });
  // A failure without an error gets the default code and text, which `bridgeErrorMessage` then
  // shows.
  host.postMessage({ kind: 'res', id: 2, ok: false });
  expect(await Promise.all(calls)).toEqual(['桥调用失败', 'list']);
  expect(bridge.pendingCount()).toBe(0);
});

test('a handler that throws does not stop the next', async () => {
  const { bridge, host } = connect();
  // Handlers run in the order they were added, so the broken one comes first.
  bridge.onEvent('close.request', () => {
    throw new Error('broken');
  });
  const heard = new Promise(resolve => bridge.onEvent('close.request', resolve));
  host.postMessage({ kind: 'evt', event: 'close.request', payload: { requestId: 4 } });
  expect(await heard).toEqual({ requestId: 4 });
});

const endless = () => new Promise(() => {});

// The page that refuses doesn't save in time either, but it stays open, so nothing is reported as
// unsaved.
test.each([
  ['saves', true, async () => {}, {}],
  ['fails to save', true, () => Promise.reject(new Error('full')), { saved: false }],
  ['saves too slowly', true, endless, { saved: false }],
  ['refuses', false, endless, {}],
])('a page that %s says so when asked to close', async (_, confirmed, flush, more) => {
  const call = vi.fn().mockResolvedValue(undefined);
  await answerCloseRequest({ bridge: { call }, requestId: 7, decision: { confirmed }, flush, budgetMs: 5 });
  expect(call.mock.calls).toEqual([['workbench.close', { requestId: 7, confirmed, ...more }]]);
});

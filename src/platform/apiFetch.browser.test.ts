/*
 * Checks which requests apiFetch sends, with which headers, and how it treats refusals and
 * silence. The global fetch is a mock that answers an empty JSON object unless a test sets another
 * answer, and a listener on the window event counts how often a session was announced as ended.
 * Both are set up before each test and undone after it, so calls are counted from zero.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { onWindowEvent } from '@/common/windowEvents';
import { apiFetch } from './apiFetch';

const send = vi.fn<typeof fetch>();
const expired = vi.fn();
let stopListening: () => void;

beforeEach(() => {
  vi.stubGlobal('fetch', send);
  send.mockImplementation(async () => new Response('{}'));
  stopListening = onWindowEvent('orvex_session_expired', expired);
});

afterEach(() => {
  stopListening();
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

test.each(['/api', '/models', 'https://elsewhere.example/api/user'])('%s is refused unsent', async path => {
  await expect(apiFetch(path)).rejects.toThrow(path);
  expect(send).not.toHaveBeenCalled();
});

test('only requests that change something carry the fixed headers', async () => {
  await apiFetch('/api/user/self', { headers: { 'X-Own': '1' } });
  await apiFetch('/api/session/logout', { method: 'post' });
  // Headers lists its names in lower case, whatever case they were set in.
  const headersOf = (call: number) => [...new Headers(send.mock.calls[call]?.[1]?.headers).keys()];
  expect(headersOf(0)).toEqual(['x-own']);
  expect(headersOf(1)).toEqual(['x-requested-with']);
});

test.each([
  ['/api/user/self', '{"code":"SESSION_EXPIRED"}', 1],
  ['/api/session/me', '{"code":"SESSION_EXPIRED"}', 0],
  ['/api/user/self', '{"code":"WRONG_PASSWORD"}', 0],
  ['/api/user/self', '<html>', 0],
])('a 401 from %s with %s ends the session %i times', async (path, body, times) => {
  send.mockImplementation(async () => new Response(body, { status: 401 }));
  const response = await apiFetch(path);
  // The body can still be read, because the announcement reads a clone of the response.
  expect(await response.text()).toBe(body);
  expect(expired).toHaveBeenCalledTimes(times);
});

test('an answer that never begins is a failure; one that has begun may take its time', async () => {
  vi.useFakeTimers();
  const signals: (AbortSignal | null | undefined)[] = [];
  send.mockImplementation(async (_, init) => {
    signals.push(init?.signal);
    return new Response('{}');
  });
  await apiFetch('/api/user/self');
  send.mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) =>
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason)),
      ),
  );
  // The expectation is attached before the clock moves, or the rejection would come while nobody
  // handles it.
  const failure = expect(apiFetch('/api/user/self')).rejects.toThrow('请求超时');
  await vi.advanceTimersByTimeAsync(120_000);
  await failure;
  // The first answer had begun, which cleared its timer, so 120 seconds later its signal is still
  // quiet.
  expect(signals[0]?.aborted).toBe(false);
  vi.useRealTimers();
});

/*
 * Exercises event building, the batching client, error normalizing and error reporting on fake
 * time with a stubbed settings store. The client tests start at `setUp`, whose client by default
 * puts its batches in `sent`; events enter through `record` or `takeBack` and leave by a timer, a
 * flush or `takePending`.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { defaultFeatureConfigs, type TelemetryClientConfig } from '../features/defaults';
import { buildEvent, type TelemetryEvent } from './eventSchema';
import { createErrorReporter, type Incident } from './incidents';
import { normalizeError } from './normalizeError';
import { createTelemetryClient, type TelemetryClientOptions } from './telemetryClient';

beforeEach(() => {
  stubSettingsStore();
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

const event = (task_uid: string) => buildEvent('task.settle', { task_uid, value: 0 }) as TelemetryEvent;

function setUp(config: Partial<TelemetryClientConfig> = {}, more: Partial<TelemetryClientOptions> = {}) {
  const sent: TelemetryEvent[][] = [];
  const [enqueue, onDrop] = [vi.fn(), vi.fn()];
  const client = createTelemetryClient({
    // The first batch is answered with a pause of 300 s; later ones get `false`, which the client
    // ignores because it isn't a record.
    send: async batch => sent.push(batch) === 1 && { pauseMs: 300_000 },
    onFailure: () => 'transient',
    readConfig: () => ({ ...defaultFeatureConfigs['telemetry.client'], ...config }),
    appVersion: () => '2.0.0',
    enqueue,
    onDrop,
    max: 1000,
    ...more,
  });
  return { client, sent, enqueue, onDrop };
}

test('an event holds what the schema names, and no key', () => {
  const fields = {
    task_uid: 't',
    value: 0,
    error_text: 'bad key sk-abcdefghijklmnopqrstuvwx',
    stage: null,
    other: 1,
  };
  const { attrs } = buildEvent('task.settle', fields) as TelemetryEvent;
  expect(attrs).toEqual({ error_text: expect.not.stringContaining('ghijklmnop') });
  expect([buildEvent('task.settle', { task_uid: 't' }), buildEvent('toString', {})]).toEqual([
    'missing_spine',
    'unknown_event',
  ]);
});

test('a pause keeps the later batches in their order, ahead of newer events', async () => {
  const { client, sent } = setUp();
  for (let number = 0; number < 450; number++) client.record(event(`t${number}`));
  // The first delay is between 60 and 120 s, so the timer has fired by now: t0 to t199 are sent,
  // the answer pauses the client, and the other 250 wait for the pause's end. The late event joins
  // behind them, which makes 251, hence 200 and 51.
  await vi.advanceTimersByTimeAsync(120_000);
  client.record(event('late'));
  expect(sent).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(sent.map(batch => [batch[0]?.task_uid, batch.length])).toEqual([
    ['t0', 200],
    ['t200', 200],
    ['t400', 51],
  ]);
});

test('events that waited go together, but for those of another account', async () => {
  const batches: TelemetryEvent[][] = [];
  const { client } = setUp({}, { send: async batch => void batches.push(batch) });
  const as = (account_id: string, ...tasks: string[]) => tasks.map(task => ({ ...event(task), account_id }));
  // `takeBack` starts no timer, so only the flush below sends these. The account changes at index
  // 2, and the batch is cut there.
  client.takeBack([...as('1', 'a', 'b'), ...as('2', 'c')]);
  await client.flushNow();
  expect(batches.map(batch => batch.map(({ task_uid }) => task_uid))).toEqual([['a', 'b'], ['c']]);
});

test('events of one task are sampled together; gated ones are counted, failed ones parked', async () => {
  const { client } = setUp({ sample: { task: 0.5 } });
  for (let number = 0; number < 400; number++) client.record(event(`task-${number % 200}-of-many`));
  const kept = client.takePending().map(({ task_uid }) => task_uid);
  // Each task was recorded twice and its hash decides alike both times, so the distinct tasks are
  // exactly half of the kept events.
  expect(new Set(kept).size).toBe(kept.length / 2);
  expect(Math.abs(kept.length - 200)).toBeLessThan(60);

  const gated = setUp({ disabledVersions: ['2.0.0'] });
  gated.client.record(event('t'));
  expect(gated.onDrop).toHaveBeenCalledWith('gated', 1);

  const offline = setUp({}, { send: () => Promise.reject(new Error('offline')), max: 1 });
  offline.client.record(event('t'));
  // With `max` at 1 the event is flushed at once, but `record` doesn't wait for it; the check is
  // retried until the transient failure has parked the batch.
  await vi.waitFor(() => expect(offline.enqueue.mock.lastCall?.[0]).toHaveLength(1), 10_000);
});

test.each([
  [new Error("ENOENT: open '/home/li wei/片子.mp4' failed"), "ENOENT: open '<path>' failed"],
  [new Error('GET https://a.test/x?key=1 and C:\\Users\\li\\a.png, 1/2'), 'GET <path> and <path> 1/2'],
  [{ name: 'Bad name!' }, '-'],
])('an error tells no path: %#', (thrown, message) => expect(normalizeError(thrown).message).toBe(message));

test('an error is told once a week with its repeats, and a page tells five at most', async () => {
  const told: Incident[] = [];
  const day = 86_400_000;
  // A new reporter stands for a new page. Day 6 is within a week of day 0 and is only counted, so
  // day 8 tells the error with one repeat, although the milliseconds differ. Five of the seven
  // words then bring the total to 7.
  const onNewPage = () => createErrorReporter(incident => told.push(incident));
  for (const [days, waited] of [
    [0, 3000],
    [6, 5000],
    [8, 7000],
  ] as const)
    onNewPage()('window', `timeout after ${waited} ms`, days * day);
  const report = onNewPage();
  for (const word of 'abcdefg') report('window', word, 9 * day);
  await vi.runAllTimersAsync();
  expect(told.map(({ diagnostic }) => diagnostic.error?.repeats).slice(0, 2)).toEqual([undefined, 1]);
  expect(told).toHaveLength(7);
});

import { EventEmitter } from 'node:events';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import { addLogSink } from '@/common/log';
import { hideSecret } from '@/common/redact';
import { watchRendererBoot } from './bootWatchdog';
import { createBreadcrumbs } from './breadcrumbs';
import { createCanvasContext } from './canvasContext';
import { createCrashMarkerStore } from './crashMarkerStore';
import { createCrashRecorder } from './crashRecorder';
import { parseTdrEventTime } from './driverResets';
import type { MainWindowEvents } from './records';
import { decideRendererRecovery, watchRendererProcess } from './rendererRecovery';

// setUp installs fake timers, which would otherwise leak into the tests that follow.
afterEach(() => vi.useRealTimers());

/**
 * The fake clock also drives Date.now, on which the recorder's limiter depends. Tests change
 * state.isEnding after the recorder has been made, which works because it is read anew at each
 * call.
 */
function setUp() {
  vi.useFakeTimers();
  const markers: CrashMarker[] = [];
  const state = { isEnding: false };
  const recorder = createCrashRecorder({
    store: { append: marker => void markers.push(marker) },
    // Hands the session straight through, so a marker's diagnostic holds just what the recorder
    // passed in.
    buildDiagnostic: extra => extra,
    recordProcessSnapshot() {},
    isEnding: () => state.isEnding,
  });
  const window = {
    events: new EventEmitter<MainWindowEvents>(),
    reload: vi.fn(),
    // Reports software compositing from the start, so the recovery test varies nothing but the
    // failure of the GPU process.
    lastGpu: () => ({
      featureStatus: { gpu_compositing: 'disabled_software' },
      devices: [],
      auxAttributes: {},
    }),
  };
  return { markers, state, recorder, window };
}

test('the store leaves damaged markers out, keeps the newest, and goes with its last marker', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-markers-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'crash-markers.json');
  const store = createCrashMarkerStore(() => folder);
  const stored = { incidentUid: 'a', kind: 'child', reason: 'crashed', occurredAt: 1 };
  // Of the three entries null and the one with an empty reason are dropped. The third survives
  // with "yes" turned into false and the array into an empty object.
  writeFileSync(
    file,
    JSON.stringify([null, { ...stored, reason: '' }, { ...stored, recovered: 'yes', diagnostic: [] }]),
  );
  expect(store.peek()).toEqual([{ ...stored, recovered: false, appUptimeMs: 0, diagnostic: {} }]);

  // One stored marker and 25 appended ones make 26, of which the last 20 remain: "5" to "24". The
  // numbers 5 and 6 then clear nothing, because the ids are strings.
  for (let at = 0; at < 25; at++) store.append({ ...stored, incidentUid: `${at}` } as CrashMarker);
  store.clearByUids([5, 6]);
  const uids = store.peek().map(marker => marker.incidentUid);
  expect([uids[0], uids.at(-1)]).toEqual(['5', '24']);
  store.clearByUids(uids);
  expect(existsSync(file)).toBe(false);
});

test('clean exits, quick repeats and the end of the session leave no marker', async () => {
  const { markers, state, recorder } = setUp();
  await recorder.noteChildGone({ type: 'GPU', reason: 'clean-exit' });
  // The reason is not a clean exit, but 15 is among the expected exit codes.
  await recorder.noteChildGone({ type: 'Browser', reason: 'killed', exitCode: 15 });
  // The crashes fall at 0, 2000 and 6000 ms. The second comes within five seconds of the first and
  // is skipped, which gives two markers but a GPU count of three.
  for (const pauseMs of [2000, 4000, 0]) {
    await recorder.noteChildGone({ type: 'GPU', reason: 'crashed', exitCode: 11 });
    vi.advanceTimersByTime(pauseMs);
  }
  // Exit code 9 is not an expected one, so only the end of the session keeps this marker away.
  state.isEnding = true;
  recorder.notePageGone({ reason: 'killed', exitCode: 9 }, false);
  expect(markers).toMatchObject([{ processType: 'GPU' }, { processType: 'GPU' }]);
  expect(recorder.gpuCrashes()).toBe(3);
});

// The clock stands at 0, so the first two rows differ by one millisecond: a reload 120 000 ms ago
// no longer counts against a new one, while one 119 999 ms ago still does.
test.each([
  ['reload', { recentReloadTimestamps: [-120_000, -2, -1] }],
  ['none', { recentReloadTimestamps: [-119_999, -2, -1] }],
  ['none', { reason: 'launch-failed', softwareRenderFallback: true, relaunchAllowed: true }],
  ['reload', { softwareRenderFallback: true }],
])('the recovery says %s to %j', (action, question) => {
  const usual = {
    reason: 'oom',
    nowMs: 0,
    recentReloadTimestamps: [],
    softwareRenderFallback: false,
    relaunchAllowed: false,
  };
  expect(decideRendererRecovery({ ...usual, ...question }).action).toBe(action);
});

test('software rendering is a reason to start anew only after the graphics process has failed', async () => {
  const { recorder, window } = setUp();
  const relaunch = vi.fn();
  watchRendererProcess(window, recorder, relaunch);
  window.events.emit('pageGone', { reason: 'crashed' });
  expect(relaunch).not.toHaveBeenCalled();
  // Raises the GPU count, the one thing that differs between the two page crashes. The first must
  // reload, the second must relaunch.
  await recorder.noteChildGone({ type: 'GPU', reason: 'crashed' });
  window.events.emit('pageGone', { reason: 'crashed' });
  expect([window.reload.mock.calls.length, relaunch.mock.calls.length]).toEqual([1, 1]);
});

// "hangs" never emits loaded, so the 20 s load deadline expires and triggers the one reload. The
// good load after it does not restore that chance, which is why the final "silent" ends in
// boot_timeout.
test.each([
  { loads: ['alive', 'alive'], reloads: 0, reasons: [] },
  { loads: ['script'], reloads: 0, reasons: ['no_paint'] },
  { loads: ['silent', 'silent'], reloads: 1, reasons: ['boot_timeout'] },
  { loads: ['alive', 'hangs', 'alive', 'silent'], reloads: 1, reasons: ['boot_timeout'] },
  { loads: ['dies'], reloads: 0, reasons: [] },
])('the watchdog over the loads $loads', ({ loads, reloads, reasons }) => {
  const { markers, recorder, window } = setUp();
  const watchdog = watchRendererBoot(window, recorder.mark);
  for (const load of loads) {
    window.events.emit('navigated');
    if (load === 'alive') watchdog.onAlive();
    if (load === 'script') watchdog.onMessage();
    if (load !== 'hangs') window.events.emit('loaded');
    if (load === 'dies') window.events.emit('pageGone', { reason: 'crashed' });
    // Lets whatever deadline is still armed expire. After "alive" and "dies" none is left, so
    // nothing happens.
    vi.runAllTimers();
  }
  expect(window.reload).toHaveBeenCalledTimes(reloads);
  expect(markers.map(marker => marker.reason)).toEqual(reasons);
});

test('a text that is cut in the middle of a secret keeps nothing of it', () => {
  const secret = '0123456789abcdef';
  hideSecret(secret);
  const lines: string[] = [];
  onTestFinished(addLogSink((_level, _tag, line) => lines.push(line)));
  const { recorder, window } = setUp();
  watchRendererProcess(window, recorder, undefined);
  window.events.emit('console', { level: 2, text: secret.padStart(2001), source: 'a.js', line: 1 });
  const breadcrumbs = createBreadcrumbs();
  // The secret takes up characters 186 to 201. A cut at 200 before masking would leave 15 of its
  // 16 characters readable.
  breadcrumbs.add({ kind: 'step', detail: secret.padStart(201) });
  expect([...lines, breadcrumbs.list()[0]?.detail].map(text => text?.trim())).toEqual([
    '*** (a.js:1)',
    '***',
  ]);
});

// The view fails for its spaces, the edge count for not being finite, and prompt for not being on
// the list.
test('the canvas context takes only what it knows', () => {
  const context = createCanvasContext();
  context.sync({
    view: 'a project name',
    node_count: 3,
    edge_count: Number.NaN,
    prompt: 'x',
    quality_tier: 'perf',
  });
  expect(context.read()).toEqual({ canvas: { node_count: 3 }, qualityTier: 'perf' });
});

// Digits beyond milliseconds are cut off, and an offset without a colon is understood. Month 13
// fits the pattern but gives no valid date, whereas "yesterday" already fails the pattern.
test.each([
  ['2024-05-01T10:20:30.1234567Z', Date.UTC(2024, 4, 1, 10, 20, 30, 123)],
  ['2024-05-01T10:20:30+0800', Date.UTC(2024, 4, 1, 2, 20, 30)],
  ['2024-13-01T10:20:30', undefined],
  ['yesterday', undefined],
])('a driver reset at %s', (time, expected) => {
  expect(parseTdrEventTime(`<Event><TimeCreated SystemTime='${time}'/>`)).toBe(expected);
});

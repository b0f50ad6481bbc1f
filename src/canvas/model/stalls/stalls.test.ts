import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deliverIncident } from '@/platform/telemetry/incidents';
import { trackEvent } from '@/platform/telemetry/trackEvent';
import { flushStallReport, recordStall } from './freezeWindow';
import { flushJankSummary, noteGesture, replayJankSummary } from './jank';
import { createStallDetector } from './stallDetector';

vi.mock('@/platform/telemetry/trackEvent', () => ({ isTelemetryAllowed: () => true, trackEvent: vi.fn() }));
vi.mock('@/platform/telemetry/incidents', () => ({
  deliverIncident: vi.fn(),
  newIncidentUid: () => 'uid',
  readMainDiagnostic: async () => ({ device: { main_rss_mb: 80 }, session: { app_uptime_ms: 100_000 } }),
}));

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  for (const [name, value] of Object.entries({ devicePixelRatio: 2, innerWidth: 100, innerHeight: 50 }))
    vi.stubGlobal(name, value);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function incidents() {
  await vi.runAllTimersAsync();
  return vi.mocked(deliverIncident).mock.calls.map(([incident]) => incident);
}

test.each([
  { gap: 1499, heard: [] },
  { gap: 1500, heard: ['report'] },
  { gap: 2500, heard: ['report', 'heavy'] },
  { gap: 2500, skip: true, heard: [] },
  { gap: 2500, isHole: true, heard: ['hole'] },
  { gap: 62_000, heard: [] },
])('a beat after $gap ms (skip $skip, hole $isHole) gives $heard', ({ gap, skip, isHole = false, heard }) => {
  const told: string[] = [];
  const { tick } = createStallDetector({
    intervalMs: 1000,
    thresholdMs: 500,
    getSoftwareRender: () => false,
    getContext: () => ({}),
    getRenderedNodes() {
      throw new Error('a probe that fails');
    },
    isTimeHole: () => isHole,
    onTimeHole: () => told.push('hole'),
    onReport: () => told.push('report'),
    onHeavyFreeze: () => told.push('heavy'),
  });
  tick(5000);
  tick(5000 + gap, skip);
  expect(told).toEqual(heard);
});

test('the stalls of a minute are told as their worst, and light freezes use up only their own budget', async () => {
  const stall = (stallMs: number) => recordStall({ stallMs, softwareRender: false });
  stall(2000);
  vi.advanceTimersByTime(10_000);
  stall(800);
  vi.advanceTimersByTime(60_000);
  stall(600);
  flushStallReport();
  expect(await incidents()).toMatchObject([
    { severity_ms: 2000, diagnostic: { freeze: { window_hits: 2 }, session: { app_uptime_ms: 30_000 } } },
  ]);
  expect(vi.mocked(trackEvent).mock.calls).toMatchObject([
    ['app.freeze', { value: 2000, freeze_count: 2, incident_uid: 'uid' }],
    ['app.freeze', { value: 600, freeze_count: 1, incident_uid: undefined }],
  ]);

  for (const stallMs of [...Array(12).fill(2000), 3000]) {
    stall(stallMs);
    flushStallReport();
  }
  expect((await incidents()).map(({ severity_ms }) => severity_ms)).toEqual([...Array(10).fill(2000), 3000]);
});

test('two severe gestures make one incident an hour, also over a restart', async () => {
  const pan = (p95FrameMs: number, durationMs = 1000) =>
    noteGesture('pan', {
      durationMs,
      frameCount: 20,
      longFrames: 5,
      maxFrameMs: 300,
      p95FrameMs,
      avgFps: 20,
    });
  pan(250);
  pan(999, 200);
  pan(60);
  flushJankSummary();
  expect(await incidents()).toEqual([]);
  pan(120);
  flushJankSummary();
  expect(await incidents()).toMatchObject([
    {
      severity_ms: 250,
      diagnostic: { device: { main_rss_mb: 80 }, jank: { severe_gestures: 2, viewport_px: 20_000 } },
    },
  ]);

  pan(130);
  pan(140);
  flushJankSummary();
  vi.advanceTimersByTime(3_600_000);
  flushJankSummary(Date.now(), { persistOnly: true });
  expect(await incidents()).toHaveLength(1);
  replayJankSummary();
  replayJankSummary();
  const [, ...replayed] = await incidents();
  expect(replayed).toMatchObject([{ severity_ms: 140 }]);
  // The gesture is older than the host that runs now.
  expect(replayed[0]?.diagnostic.device).toEqual({ quality_tier: 'auto' });
});

/** Gestures that stuttered: each is logged, and the worst of an hour becomes an incident. */
import { attempt } from '@/common/attempt';
import type { Diagnostic } from '@/common/diagnostic';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, removeSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { deliverIncident, newIncidentUid, readMainDiagnostic } from '@/platform/telemetry/incidents';
import { isTelemetryAllowed } from '@/platform/telemetry/trackEvent';
import type { GestureKind, GestureSample } from '../quality/gestureSample';
import { renderQualityStore } from '../quality/renderQuality';
import { activityParts, canvasParts, joinParts, kindsPart, listPart, logToHost, part } from './logLines';
import { activityProbes, readActivity, readCanvasDiagnostics } from './probes';
import type { Activity, CanvasContext } from './records';
import { activitySection, canvasSection, rounded, uptimeBefore } from './sections';

interface JankSample extends GestureSample, CanvasContext, Activity {
  kind: GestureKind;
  dpr: number;
  viewportPx: number;
  /** The phase and the preference of the render quality, with a slash between. */
  quality: string;
}

interface JankSummary {
  sample: JankSample;
  occurredAtMs: number;
  severeGestures: number;
}

const hourMs = 3_600_000;
const fewestGestures = 2;

let summary: JankSummary | undefined;
let lastSentMs = 0;

const isNoteworthy = ({ durationMs, longFrames, maxFrameMs }: GestureSample) =>
  durationMs >= 250 && (longFrames >= 3 || maxFrameMs >= 100);

const isSevere = ({ p95FrameMs, avgFps }: GestureSample) =>
  p95FrameMs >= 100 || (avgFps >= 1 && avgFps <= 15);

function describeJank(sample: JankSample): string {
  return joinParts(
    `交互卡顿 kind=${sample.kind}`,
    part('dur', sample.durationMs, 'ms'),
    part('frames', sample.frameCount),
    part('avgFps', sample.avgFps),
    part('long(>50ms)', sample.longFrames),
    part('max', sample.maxFrameMs, 'ms'),
    part('p95', sample.p95FrameMs, 'ms'),
    canvasParts(sample),
    part('zoom', sample.zoom?.toFixed(2)),
    part('dpr', sample.dpr),
    part('viewportPx', (sample.viewportPx / 1e6).toFixed(1), 'M'),
    part('q', sample.quality),
    kindsPart(sample),
    activityParts(sample),
    // "none" says that the time didn't go to the main thread.
    activityProbes.getRecentLoafs && listPart('loaf', sample.recentLoafs ?? 'none'),
  );
}

export function noteGesture(kind: GestureKind, frames: GestureSample): void {
  if (!isNoteworthy(frames)) return;
  attempt(() => activityProbes.drainObservations?.());
  const dpr = devicePixelRatio || 1;
  const sample: JankSample = {
    kind,
    ...frames,
    dpr,
    viewportPx: Math.round(innerWidth * innerHeight * dpr ** 2),
    quality: `${renderQualityStore.getSnapshot()}/${renderQualityStore.getPreference()}`,
    ...readCanvasDiagnostics(),
    ...readActivity(activityProbes, performance.now(), frames.durationMs),
  };
  logToHost('ui-jank', 'warn', describeJank(sample));
  if (!isSevere(frames) || !isTelemetryAllowed()) return;
  const worst =
    summary && summary.sample.p95FrameMs >= sample.p95FrameMs
      ? summary
      : { sample, occurredAtMs: Date.now() };
  summary = { ...worst, severeGestures: (summary?.severeGestures ?? 0) + 1 };
}

export async function sendJankIncident(given: JankSummary & { sentAtMs: number; replayed?: boolean }) {
  const { sample, occurredAtMs, severeGestures, sentAtMs, replayed } = given;
  const current = await readMainDiagnostic();
  const uptime = uptimeBefore(current, sentAtMs - occurredAtMs);
  // The diagnostic of this host says nothing about a gesture from before the host's start.
  const isOfThisRun = !replayed || (uptime !== undefined && uptime >= 0);
  const host: Diagnostic = isOfThisRun
    ? { ...current, session: { ...current.session, app_uptime_ms: uptime && Math.max(0, uptime) } }
    : {};
  await deliverIncident({
    incident_uid: newIncidentUid(),
    occurred_at: new Date(occurredAtMs).toISOString(),
    kind: 'interaction_jank',
    reason: sample.kind,
    severity_ms: sample.p95FrameMs,
    recovered: false,
    diagnostic: {
      ...host,
      device: { ...host.device, quality_tier: sample.quality?.split('/')[1] },
      canvas: canvasSection(sample),
      jank: {
        kind: sample.kind,
        duration_ms: sample.durationMs,
        frames: sample.frameCount,
        long_frames: sample.longFrames,
        max_frame_ms: sample.maxFrameMs,
        p95_frame_ms: sample.p95FrameMs,
        avg_fps: sample.avgFps,
        dpr: rounded(sample.dpr, 2),
        viewport_px: sample.viewportPx,
        quality: sample.quality,
        severe_gestures: severeGestures,
      },
      freeze: activitySection(sample),
    },
  });
}

const sendSoon: (...given: Parameters<typeof sendJankIncident>) => void = given =>
  setTimeout(() => sendJankIncident(given).catch(() => {}));

/** `persistOnly` leaves the summary to the next page. */
export function flushJankSummary(now = Date.now(), { persistOnly = false } = {}): void {
  if (!summary || summary.severeGestures < fewestGestures || now - lastSentMs < hourMs) return;
  if (persistOnly) writeJsonSetting(settingsKeys.jankSummary, summary);
  else sendSoon({ ...summary, sentAtMs: now });
  summary = undefined;
  lastSentMs = now;
}

export function replayJankSummary(): void {
  const { sample, occurredAtMs, severeGestures } = readJsonSetting(settingsKeys.jankSummary, isRecord, {});
  removeSetting(settingsKeys.jankSummary);
  if (!isRecord(sample) || typeof occurredAtMs !== 'number' || !isTelemetryAllowed()) return;
  sendSoon({
    sample: sample as unknown as JankSample,
    occurredAtMs,
    severeGestures: typeof severeGestures === 'number' ? severeGestures : fewestGestures,
    sentAtMs: Date.now(),
    replayed: true,
  });
}

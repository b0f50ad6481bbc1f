/** Stalls come in bunches. Those of a minute are told as one: by the worst, and their number. */
import type { Diagnostic } from '@/common/diagnostic';
import {
  deliverIncident,
  type Incident,
  newIncidentUid,
  parkIncident,
  readMainDiagnostic,
} from '@/platform/telemetry/incidents';
import { isTelemetryAllowed, trackEvent } from '@/platform/telemetry/trackEvent';
import { renderQualityStore } from '../quality/renderQuality';
import { heavyFreezeMs, type StallSample } from './records';
import { activitySection, canvasSection, rounded, uptimeBefore } from './sections';

interface FreezeWindow {
  startedAt: number;
  count: number;
  worst: StallSample;
  worstAt: number;
}

const windowMs = 60_000;
const severeMs = 3000;

/** Incidents for each page. Severe ones have their own, so that many light ones can't crowd them out. */
const budget = { light: 10, severe: 20 };
const spent = { light: 0, severe: 0 };
let open: FreezeWindow | undefined;

export function recordStall(sample: StallSample, now = Date.now()): void {
  if (!Number.isFinite(sample.stallMs) || !isTelemetryAllowed()) return;
  if (open && now - open.startedAt >= windowMs) flushStallReport();
  open ??= { startedAt: now, count: 0, worst: sample, worstAt: now };
  open.count++;
  if (sample.stallMs > open.worst.stallMs) Object.assign(open, { worst: sample, worstAt: now });
}

function freezeIncident(uid: string, sequence: number, window: FreezeWindow, host: Diagnostic): Incident {
  const { worst, worstAt, count } = window;
  const stallMs = Math.round(worst.stallMs);
  const uptime = uptimeBefore(host, Date.now() - worstAt);
  return {
    incident_uid: uid,
    occurred_at: new Date(worstAt).toISOString(),
    kind: 'heavy_freeze',
    severity_ms: stallMs,
    recovered: false,
    diagnostic: {
      ...host,
      device: {
        ...host.device,
        sw_render: worst.softwareRender,
        js_heap_mb: rounded(worst.jsHeapUsedMb),
        quality_tier: renderQualityStore.getPreference(),
      },
      canvas: canvasSection(worst),
      session: { ...host.session, app_uptime_ms: uptime && Math.max(0, uptime), incident_seq: sequence },
      freeze: {
        stall_ms: stallMs,
        window_hits: count,
        ...activitySection(worst),
        foreign_long_tasks: worst.foreignLongTasks,
      },
    },
  };
}

/** Answers the incident's id, if the freeze is worth one. */
function raiseIncident(window: FreezeWindow, persistOnly: boolean): string | undefined {
  const grade = window.worst.stallMs < severeMs ? 'light' : 'severe';
  if (window.worst.stallMs < heavyFreezeMs || spent[grade] >= budget[grade]) return undefined;
  spent[grade]++;
  const uid = newIncidentUid();
  const sequence = spent.light + spent.severe;
  const incidentWith = (host: Diagnostic) => freezeIncident(uid, sequence, window, host);
  if (persistOnly) parkIncident(incidentWith({}));
  else setTimeout(async () => deliverIncident(incidentWith(await readMainDiagnostic())));
  return uid;
}

/** `persistOnly` is for a page that is going, and has no later turn to send in. */
export function flushStallReport({ persistOnly = false } = {}): void {
  const closed = open;
  open = undefined;
  if (!closed) return;
  const { worst, count } = closed;
  trackEvent('app.freeze', {
    value: Math.round(worst.stallMs),
    sw_render: worst.softwareRender,
    freeze_count: count,
    view: worst.view,
    node_count: worst.nodeCount,
    rendered: worst.rendered,
    js_heap_mb: worst.jsHeapUsedMb,
    video_playing: worst.videoPlaying,
    decode_active: worst.decodeActive,
    mount_burst: worst.mountBurst,
    quality_tier: renderQualityStore.getPreference(),
    incident_uid: raiseIncident(closed, persistOnly),
  });
}

/*
 * Reports the launch, the graphics mode and the crash markers kept by the host, then sends what is
 * waiting. Afterwards the queues are sent every ten minutes, when the network returns and when the
 * effect ends; a page that is going only stores its reports. Flags outside the hook hold the
 * launch and graphics reports to once per page load, however often the effect mounts.
 */
import { useEffect } from 'react';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { flushStallReport } from '@/canvas/model/stalls/freezeWindow';
import { flushJankSummary, replayJankSummary } from '@/canvas/model/stalls/jank';
import { createSingleFlight } from '@/common/async';
import { attempt } from '@/common/attempt';
import { every } from '@/common/every';
import { listen } from '@/common/listen';
import { together } from '@/common/together';
import { bootClockNow, bootClockOrigin } from '@/platform/bootTiming';
import { platformHost } from '@/platform/platformHost';
import { incidentOutbox } from '@/platform/telemetry/incidents';
import { flushTelemetry, isTelemetryAllowed, trackEvent } from '@/platform/telemetry/trackEvent';
import { reportCrashMarkers } from './crashReports';
import { parkReports } from './parkReports';

const flushEveryMs = 600_000;

const ignore = () => {};
const reported = { launch: false, gpuMode: false };
/** Development mounts every effect twice, and both would read the same markers. */
const flights = createSingleFlight<'crashes', void>();

function reportLaunch(): void {
  if (reported.launch) return;
  reported.launch = true;
  // Without a boot origin there is nothing to measure from, and boot_ms stays undefined.
  trackEvent('app.launch', {
    boot_ms: bootClockOrigin() ? Math.round(bootClockNow() - bootClockOrigin()) : undefined,
    quality_tier: renderQualityStore.getPreference(),
  });
}

export async function reportGpuMode(source = () => platformHost.shell.getGpuMode()): Promise<void> {
  if (reported.gpuMode) return;
  // Set before the wait, so that a second call meanwhile sends nothing. It stays set when the
  // source fails or has no mode, so there is no second try.
  reported.gpuMode = true;
  const mode = await source();
  if (mode) trackEvent('app.gpu_mode', { ...mode });
}

/**
 * A rejection ends here, so callers may drop the promise.
 */
const sendWaiting = () => Promise.all([flushTelemetry(), incidentOutbox.flush()]).catch(ignore);

function flushAll(): void {
  flushStallReport();
  flushJankSummary();
  void sendWaiting();
}

function startTelemetry(): () => void {
  // The host counts installations by itself, also before a canvas is open.
  attempt(() => platformHost.shell.syncCanvasContext({ telemetry_off: !isTelemetryAllowed() }));
  reportLaunch();
  // With allSettled, a failed graphics query or marker doesn't keep the rest from being sent.
  void Promise.allSettled([
    reportGpuMode(),
    flights.run('crashes', () => reportCrashMarkers(platformHost.shell)),
  ]).then(sendWaiting);
  replayJankSummary();

  // The returned function undoes the timer and the listeners; flushAll is itself one of the
  // clean-up steps, for a last send.
  return together(
    every(flushEveryMs, flushAll),
    listen(window, 'online', sendWaiting),
    listen(window, ['pagehide', 'beforeunload'], parkReports),
    flushAll,
  );
}

/** Tells of this start and of what earlier ones left behind, and sees that later reports leave. */
export function useStartupTelemetry(): void {
  useEffect(startTelemetry, []);
}

import type { HostApi } from '@/common/bridge/api';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import { sendIncidents } from '@/platform/telemetry/incidents';
import { trackEvent } from '@/platform/telemetry/trackEvent';

const longestAgeMs = 7 * 86_400_000;

/** Answers whether the marker is done with: sent, or not worth sending. */
async function reportMarker(marker: CrashMarker): Promise<boolean> {
  const { incidentUid, kind, reason, recovered, occurredAt, diagnostic } = marker;
  const ageMs = Date.now() - occurredAt;
  if (ageMs < 0 || ageMs > longestAgeMs) return true;
  const crash = { incident_uid: incidentUid, kind, reason, recovered };
  try {
    await sendIncidents([{ ...crash, occurred_at: new Date(occurredAt).toISOString(), diagnostic }]);
  } catch {
    return false;
  }
  trackEvent('app.crash', {
    ...crash,
    crash_age_ms: Math.round(ageMs),
    exit_code: marker.exitCode,
    process_type: marker.processType || undefined,
    app_uptime_ms: Math.round(marker.appUptimeMs),
  });
  return true;
}

/** Sends the markers that the host has kept, and has checked. One that doesn't arrive stays for the next page. */
export async function reportCrashMarkers(host: Pick<HostApi, 'peekCrashMarkers' | 'clearCrashMarkers'>) {
  for (const marker of await host.peekCrashMarkers()) {
    // Cleared one by one: a page that crashes again halfway must not send the same markers twice.
    if (await reportMarker(marker)) await host.clearCrashMarkers([marker.incidentUid]);
  }
}

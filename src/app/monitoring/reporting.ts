import { platformHost } from '@/platform/platformHost';
import { incidentOutbox, reportIncident } from '@/platform/telemetry/incidents';
import { flushTelemetry, parkTelemetry, setTelemetryAppVersion } from '@/platform/telemetry/trackEvent';

const flushEveryMs = 600_000;

/** Tells the maker of uncaught errors, and sees that reports leave: also those of a start without a network. */
export function startReporting(): void {
  const flush = () => Promise.all([flushTelemetry(), incidentOutbox.flush()]).catch(() => {});
  window.addEventListener('error', ({ error, message }) =>
    reportIncident('window.onerror', error ?? message),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => reportIncident('unhandledrejection', reason));
  window.addEventListener('pagehide', parkTelemetry);
  window.addEventListener('online', flush);
  document.addEventListener('visibilitychange', () => document.hidden && parkTelemetry());
  setInterval(flush, flushEveryMs);
  platformHost.shell
    .getModuleVersion()
    .then(({ appVersion }) => setTelemetryAppVersion(appVersion))
    .then(flush, flush);
}

import { platformHost } from '@/platform/platformHost';
import { reportIncident } from '@/platform/telemetry/incidents';
import { parkTelemetry, setTelemetryAppVersion } from '@/platform/telemetry/trackEvent';

/** The part of the monitoring that can't wait for the first frame: an error may be why there is none. */
export function startReporting(): void {
  window.addEventListener('error', ({ error, message }) =>
    reportIncident('window.onerror', error ?? message),
  );
  window.addEventListener('unhandledrejection', ({ reason }) => reportIncident('unhandledrejection', reason));
  window.addEventListener('pagehide', parkTelemetry);
  document.addEventListener('visibilitychange', () => document.hidden && parkTelemetry());
  platformHost.shell.getModuleVersion().then(
    ({ appVersion }) => setTelemetryAppVersion(appVersion),
    () => {},
  );
}

import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';

/** Starts the clock of something that the user does in the home; the answer reports how it ended. */
export function trackHomeOperation(op: 'project_open' | 'project_create') {
  const startedAt = Date.now();
  return (status: 'success' | 'failed', errorCode?: string): void =>
    recordOpSettle({
      featureKey: 'app.home',
      op,
      status,
      startedAt,
      ...(errorCode && { errorCode }),
    });
}

import { type CanvasNode, isContent } from '@/canvas/model/records';
import { adoptTaskTelemetry, settleTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { hasReconnectableTask } from './taskState';

/** Tasks of an earlier page that nothing can take up again would never tell their end. */
export function settleStaleTaskTelemetry(nodes: readonly CanvasNode[]): void {
  for (const { id, data } of nodes.filter(isContent)) {
    if (data.status !== 'loading' || hasReconnectableTask(data) || !Array.isArray(data.telemetryTaskUids))
      continue;
    for (const uid of data.telemetryTaskUids) {
      if (!adoptTaskTelemetry(uid, id, data.loadingStartedAt ?? Date.now(), id, { retryChain: false }))
        continue;
      settleTaskTelemetry(uid, { status: 'failed', errorCode: 'USER_CANCELED', errorClass: 'UNKNOWN' });
    }
  }
}

import { flushStallReport } from '@/canvas/model/stalls/freezeWindow';
import { flushJankSummary } from '@/canvas/model/stalls/jank';
import { parkTelemetry } from '@/platform/telemetry/trackEvent';

/**
 * Stores all that waits to be reported, for a page that may be going. Nothing is sent now: a report whose answer the
 * page doesn't live to read would be sent again by the next.
 */
export function parkReports(): void {
  flushStallReport({ persistOnly: true });
  flushJankSummary(Date.now(), { persistOnly: true });
  parkTelemetry();
}

import { attempt } from '@/common/attempt';
import { activityParts, canvasParts, joinParts, kindsPart, listPart, part } from './logLines';
import { readActivity } from './probes';
import { type ActivityProbes, type CanvasContext, heavyFreezeMs, type StallReport } from './records';

export interface StallDetectorOptions extends ActivityProbes {
  intervalMs: number;
  thresholdMs: number;
  /** The longest stall to report: a longer one was a machine that slept. */
  maxReportableStallMs?: number;
  getSoftwareRender(): boolean;
  getContext(): CanvasContext;
  getJsHeapUsedMb?(): number | undefined;
  /** The thread wasn't busy: it didn't run at all. */
  isTimeHole?(at: number, stallMs: number): boolean;
  onTimeHole?(stallMs: number): void;
  onReport?(report: StallReport): void;
  onHeavyFreeze?(stallMs: number): void;
  defer?(job: () => void): void;
  log?(line: string): void;
}

function describeStall({ context, ...report }: StallReport): string {
  return joinParts(
    `主线程阻塞 ${Math.round(report.stallMs)}ms`,
    canvasParts(context),
    part('swRender', report.softwareRender ? 'yes' : 'no'),
    part('jsHeap', report.jsHeapUsedMb, 'MB'),
    kindsPart(context),
    part('videoEl', report.videoMounted, `/${report.videoPlaying}`),
    part('embedded', context.embeddedMediaMb, 'MB'),
    part('zoom', context.zoom?.toFixed(2)),
    activityParts(report),
    listPart('loaf', report.recentLoafs),
    listPart('script', report.topScript),
    part('foreignLongTasks', report.foreignLongTasks),
  );
}

/** A heartbeat that comes late was held up by the main thread. This turns its times into reports. */
export function createStallDetector(options: StallDetectorOptions) {
  const { intervalMs, thresholdMs, maxReportableStallMs = 60_000, defer = job => job() } = options;
  let lastTick: number | undefined;

  function analyse(at: number, stallMs: number): void {
    attempt(() => options.drainObservations?.());
    if (attempt(() => options.isTimeHole?.(at, stallMs))) {
      attempt(() => options.onTimeHole?.(stallMs));
      return;
    }
    const report: StallReport = {
      stallMs,
      context: attempt(options.getContext) ?? {},
      softwareRender: attempt(options.getSoftwareRender) ?? false,
      jsHeapUsedMb: attempt(() => options.getJsHeapUsedMb?.()),
      ...readActivity(options, at, stallMs),
    };
    attempt(() => options.log?.(describeStall(report)));
    attempt(() => options.onReport?.(report));
    if (stallMs >= heavyFreezeMs) attempt(() => options.onHeavyFreeze?.(stallMs));
  }

  return {
    tick(nowMs: number, skip = false): void {
      const previous = lastTick;
      lastTick = nowMs;
      if (previous === undefined || skip) return;
      const stallMs = nowMs - previous - intervalMs;
      if (stallMs < thresholdMs || stallMs > maxReportableStallMs) return;
      try {
        defer(() => analyse(nowMs, stallMs));
      } catch {
        analyse(nowMs, stallMs);
      }
    },
  };
}

/** Where reports about a slow page get their facts. Those who know register here; until then the facts are left out. */
import { attempt } from '@/common/attempt';
import type { Activity, ActivityProbes, CanvasContext } from './records';

let canvasProvider: (() => CanvasContext) | null = null;

export function setCanvasDiagnosticsProvider(provider: typeof canvasProvider): void {
  canvasProvider = provider;
}

export const readCanvasDiagnostics = (): CanvasContext => attempt(() => canvasProvider?.()) ?? {};

const mounts: number[] = [];

export function noteNodeMount(): void {
  if (mounts.push(performance.now()) > 2000) mounts.splice(0, 1000);
}

/** The freeze monitor adds the others. */
export const activityProbes: ActivityProbes = {
  getMountBurst: (at, lengthMs) => mounts.filter(time => time <= at && time >= at - lengthMs - 2000).length,
};

/** A probe that fails costs only its own field. */
export function readActivity(probes: ActivityProbes, at: number, lengthMs: number): Activity {
  const decoding = attempt(() => probes.getDecodeSnapshot?.());
  const videos = attempt(() => probes.getVideoSnapshot?.());
  return {
    rendered: attempt(() => probes.getRenderedNodes?.()),
    mountBurst: attempt(() => probes.getMountBurst?.(at, lengthMs)),
    decodeActive: decoding?.active,
    decodeWaiting: decoding?.waiting,
    videoMounted: videos?.mounted,
    videoPlaying: videos?.playing,
    recentOps: attempt(() => probes.getRecentOps?.(at)) || undefined,
    recentLongTasks: attempt(() => probes.getRecentLongTasks?.(at)) || undefined,
    recentLoafs: attempt(() => probes.getRecentLoafs?.(at)) || undefined,
    topScript: attempt(() => probes.getTopScript?.(at, lengthMs)) || undefined,
    foreignLongTasks: attempt(() => probes.getForeignLongTasks?.(at, lengthMs)),
  };
}

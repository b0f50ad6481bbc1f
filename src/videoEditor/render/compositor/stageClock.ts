import { isRenderPerfEnabled, type StageTiming } from '../renderPerf';

/** Times the stages of a back end's last render, while the developer's switch is on. */
export function createStageClock() {
  let timings: StageTiming[] = [];
  return {
    measure(name: string, stage: () => void): void {
      const start = isRenderPerfEnabled() ? performance.now() : null;
      stage();
      if (start !== null) timings.push({ name, durationMs: performance.now() - start });
    },
    take(): StageTiming[] {
      const taken = timings;
      timings = [];
      return taken;
    },
  };
}

import type { QualityPhase } from '@/canvas/model/quality/renderQuality';

interface GateOptions {
  enter(): void;
  exit(): void;
  getExitDelayMs(): number;
}

/** A state that outlives its cause for a moment, so that gestures in quick succession count as one. */
export function createEnterExitGate({ enter, exit, getExitDelayMs }: GateOptions) {
  let isActive = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush() {
    clearTimeout(timer);
    if (!isActive) return;
    isActive = false;
    exit();
  }

  return {
    start() {
      clearTimeout(timer);
      if (isActive) return;
      isActive = true;
      enter();
    },
    end() {
      if (!isActive) return;
      clearTimeout(timer);
      const delay = getExitDelayMs();
      if (delay > 0) timer = setTimeout(flush, delay);
      else flush();
    },
    flush,
    isActive: () => isActive,
  };
}

/** A slow machine waits longer before it brings the effects back: the next gesture would take them away again. */
export function gestureExitDelay(phase: QualityPhase, baseMs: number): number {
  return phase === 'none' ? baseMs : baseMs * 3;
}

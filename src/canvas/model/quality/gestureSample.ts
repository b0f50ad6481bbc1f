import { renderQualityStore } from './renderQuality';

export type GestureKind = 'pan' | 'node-drag' | 'selection-drag' | 'wheel-zoom' | 'node-resize';

let running: { kind: GestureKind; startedAt: number; frameCount: number; frame: number } | undefined;

/** Counts the frames of a gesture, from which the canvas learns whether the machine is slow. */
export function startGestureSample(kind: GestureKind): void {
  if (running?.kind === kind) return;
  endGestureSample();
  const sample = { kind, startedAt: performance.now(), frameCount: 0, frame: requestAnimationFrame(count) };
  function count() {
    sample.frameCount++;
    sample.frame = requestAnimationFrame(count);
  }
  running = sample;
}

export function endGestureSample(): void {
  if (!running) return;
  const { startedAt, frameCount, frame } = running;
  running = undefined;
  cancelAnimationFrame(frame);
  const durationMs = Math.round(performance.now() - startedAt);
  const avgFps = durationMs > 0 ? Math.round((frameCount / durationMs) * 1000) : 0;
  renderQualityStore.observeGesture({ durationMs, frameCount, avgFps });
}

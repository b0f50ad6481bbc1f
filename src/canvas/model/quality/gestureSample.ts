import { attempt } from '@/common/attempt';
import { noteGesture } from '../stalls/jank';
import { type GestureFrames, renderQualityStore } from './renderQuality';

export type GestureKind = 'pan' | 'node-drag' | 'selection-drag' | 'wheel-zoom' | 'node-resize';

export interface GestureSample extends GestureFrames {
  longFrames: number;
  maxFrameMs: number;
  p95FrameMs: number;
}

const longFrameMs = 50;

let running: { kind: GestureKind; startedAt: number; frames: number[]; request: number } | undefined;

/** Times the frames of a gesture, from which the canvas learns whether the machine is slow. */
export function startGestureSample(kind: GestureKind): void {
  if (running?.kind === kind) return;
  endGestureSample();
  const startedAt = performance.now();
  const sample = { kind, startedAt, frames: [] as number[], request: requestAnimationFrame(onFrame) };
  let previous = startedAt;
  function onFrame() {
    const now = performance.now();
    sample.frames.push(now - previous);
    previous = now;
    sample.request = requestAnimationFrame(onFrame);
  }
  running = sample;
}

function summarizeFrames(frames: number[], durationMs: number): GestureSample {
  const sorted = frames.sort((one, other) => one - other);
  return {
    durationMs,
    frameCount: sorted.length,
    longFrames: sorted.filter(ms => ms > longFrameMs).length,
    maxFrameMs: Math.round(sorted.at(-1) ?? 0),
    p95FrameMs: Math.round(sorted[Math.floor(0.95 * sorted.length)] ?? 0),
    avgFps: durationMs > 0 ? Math.round((sorted.length / durationMs) * 1000) : 0,
  };
}

export function endGestureSample(): void {
  if (!running) return;
  const { kind, startedAt, frames, request } = running;
  running = undefined;
  cancelAnimationFrame(request);
  const sample = summarizeFrames(frames, Math.round(performance.now() - startedAt));
  attempt(() => renderQualityStore.observeGesture(sample));
  attempt(() => noteGesture(kind, sample));
}

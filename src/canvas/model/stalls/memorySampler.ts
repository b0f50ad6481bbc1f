/** Writes the size of the page's heap to the log: often at the start and in trouble, else now and then. */
import { logToHost } from './logLines';

const boostMs = 30_000;

let boostUntil: number | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** The page's heap, which only Chromium tells. */
export function readHeapMb(): { used: number; limit: number } | undefined {
  const { memory } = performance as { memory?: { usedJSHeapSize: number; jsHeapSizeLimit: number } };
  const megabytes = (bytes: number) => Math.round(bytes / 1024 ** 2);
  return memory && { used: megabytes(memory.usedJSHeapSize), limit: megabytes(memory.jsHeapSizeLimit) };
}

/** Takes a sample and schedules the next. */
export function sampleRendererMemory(): void {
  const now = Date.now();
  boostUntil ??= now + 60_000;
  const heap = readHeapMb();
  if (heap) logToHost('mem-renderer', 'info', `jsHeap=${heap.used}MB limit=${heap.limit}MB`);
  if (heap?.limit && heap.used / heap.limit > 0.7) boostUntil = Math.max(boostUntil, now + boostMs);
  clearTimeout(timer);
  timer = setTimeout(sampleRendererMemory, now < boostUntil ? 2000 : 30_000);
}

export function boostMemorySampling(): void {
  if (boostUntil === undefined) return;
  boostUntil = Math.max(boostUntil, Date.now() + boostMs);
  sampleRendererMemory();
}

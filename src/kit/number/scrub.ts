import { clamp } from '@/common/numbers';

/** A band of values with its own speed. */
export interface ScrubRange {
  from: number;
  to: number;
  pixelsPerUnit: number;
}

export interface ScrubClamp {
  min?: number;
  max?: number;
}

/** The value that a drag reaches, spending its pixels band by band. It stops where no band goes on. */
export function scrubValueThroughRanges({
  startValue,
  pixelDelta,
  ranges,
  min = -Infinity,
  max = Infinity,
}: { startValue: number; pixelDelta: number; ranges: readonly ScrubRange[] } & ScrubClamp): number {
  const direction = Math.sign(pixelDelta);
  let value = clamp(startValue, min, max);
  let pixels = Math.abs(pixelDelta);
  while (pixels > 0) {
    const band = ranges.find(({ from, to }) =>
      direction > 0 ? from <= value && value < to : from < value && value <= to,
    );
    if (!band) break;
    const boundary = direction > 0 ? band.to : band.from;
    const cost = Math.abs(boundary - value) * band.pixelsPerUnit;
    value = pixels < cost ? value + (direction * pixels) / band.pixelsPerUnit : boundary;
    pixels -= cost;
  }
  return clamp(value, min, max);
}

/**
 * Follows the pointer from a press on the handle to its release, locked so that the screen's edge doesn't stop it.
 * Answers how to end early.
 */
export function startScrub(
  handle: Element,
  onMove: (distance: number) => void,
  onEnd: () => void,
): () => void {
  const running = new AbortController();
  const { signal } = running;
  let distance: number | undefined;
  const unlock = () => document.pointerLockElement === handle && document.exitPointerLock();
  function move({ movementX }: PointerEvent) {
    // Taking the lock reports a jump that the hand never made.
    if (distance === undefined) {
      distance = 0;
      return;
    }
    distance += movementX;
    onMove(distance);
  }
  function end() {
    if (signal.aborted) return;
    running.abort();
    unlock();
    onEnd();
  }
  document.addEventListener('pointermove', move, { signal });
  document.addEventListener('pointerup', end, { signal });
  document.addEventListener('pointercancel', end, { signal });
  // The lock may come after a quick release. Refused, or on a device without one, the scrub works without it.
  handle.requestPointerLock?.()?.then(
    () => signal.aborted && unlock(),
    () => {},
  );
  return end;
}

/** How far the back end's clock is ahead of this machine's. */
let aheadMs: number | undefined;

/**
 * Takes note of an answer's time. That is cut to whole seconds and has travelled, so the latest reading is the nearest;
 * a much earlier one means that this machine's clock was set.
 */
export function noteServerTime(serverTime: number | undefined): void {
  if (!serverTime) return;
  const found = serverTime - Date.now();
  if (aheadMs === undefined || found > aheadMs || found < aheadMs - 3000) aheadMs = found;
}

/** The back end's time, by which auctions end. It is late by up to a second, never early. */
export const serverNow = (): number => Date.now() + (aheadMs ?? 0);

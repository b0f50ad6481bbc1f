/** Only one player sounds at a time. This is how to stop the one that started last. */
let stopActive: (() => void) | undefined;

export function claimActiveAudio(stop: () => void): void {
  if (stopActive !== stop) stopActive?.();
  stopActive = stop;
}

export function releaseActiveAudio(stop: () => void): void {
  if (stopActive === stop) stopActive = undefined;
}

export function stopActiveAudio(): void {
  const stop = stopActive;
  stopActive = undefined;
  stop?.();
}

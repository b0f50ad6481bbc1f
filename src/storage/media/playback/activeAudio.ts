type Stop = () => void;

/** How to stop whatever started to sound last: only one thing is heard at a time. */
let activeAudioRegistry: Stop | undefined;

/** Silences the player before this one. A player gives the same function all its life. */
export function claimActiveAudio(stop: Stop): void {
  if (activeAudioRegistry !== stop) activeAudioRegistry?.();
  activeAudioRegistry = stop;
}

export function releaseActiveAudio(stop: Stop): void {
  if (activeAudioRegistry === stop) activeAudioRegistry = undefined;
}

export function stopActiveAudio(): void {
  const stop = activeAudioRegistry;
  activeAudioRegistry = undefined;
  stop?.();
}

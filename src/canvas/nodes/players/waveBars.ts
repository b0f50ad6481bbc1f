/** What the audio player and its still at low detail share, so that one takes the other's place without a jump. */

/** Percentages for the grey bars of a sound that hasn't been read yet. */
export const placeholderWaveLevels = Array.from({ length: 36 }, (_, index) =>
  Math.round(22 + 38 * Math.abs(Math.sin(index * 0.55)) + 24 * Math.abs(Math.sin(index * 1.7))),
);

/** In pixels, for a level from 0 to 1. */
export const waveBarHeight = (level: number) => Math.max(3, Math.round(level * 44));

export function formatPlayTime(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds)) return '--:--';
  const whole = Math.max(0, Math.floor(seconds));
  return [Math.floor(whole / 60), whole % 60].map(part => String(part).padStart(2, '0')).join(':');
}

/**
 * "0:07" or "1:02:03"; nothing for a length that isn't known. Rounded down, as the players' clocks are; only what is
 * shorter than a second reads as one.
 */
export function durationLabel(seconds: number | undefined): string | undefined {
  if (!seconds || !Number.isFinite(seconds) || seconds < 0) return undefined;
  const whole = Math.max(1, Math.floor(seconds));
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  const fields = hours > 0 ? [hours, minutes, whole % 60] : [minutes, whole % 60];
  return fields.map((field, index) => String(field).padStart(index > 0 ? 2 : 1, '0')).join(':');
}

/** Trimmed, without the empty ones. */
export const linesOf = (text: string) =>
  text
    .split(/\r\n?|\n/)
    .map(line => line.trim())
    .filter(Boolean);

/** Seconds of "h:mm:ss" with a fraction after a point or a comma; NaN for anything else. */
export function parseClockTime(text = ''): number {
  const [, hours, minutes, seconds, fraction = '0'] =
    /^(\d+):(\d\d?):(\d\d?)(?:[.,](\d+))?$/.exec(text.trim()) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(`${seconds}.${fraction}`);
}

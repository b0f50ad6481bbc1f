const two = (value: number) => String(value).padStart(2, '0');

/** The time of a log entry; with its day unless that is today. */
export function logTime(ts: number, now: Date): string {
  const at = new Date(ts);
  const clock = `${two(at.getHours())}:${two(at.getMinutes())}`;
  return at.toDateString() === now.toDateString()
    ? `${clock}:${two(at.getSeconds())}`
    : `${at.getMonth() + 1}-${two(at.getDate())} ${clock}`;
}

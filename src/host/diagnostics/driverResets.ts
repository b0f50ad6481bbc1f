import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const recentMs = 300_000;
const resetEvents = "*[System[Provider[@Name='Display'] and EventID=4101]]";
const createdAt =
  /<TimeCreated\s[^>]*?SystemTime=["'](\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.(\d+))?(Z|[+-]\d\d:?\d\d)?["']/;

/** When an event of the Windows log was written, in epoch milliseconds. */
export function parseTdrEventTime(record: string): number | undefined {
  const [, time, fraction = '0', zone = 'Z'] = createdAt.exec(record) ?? [];
  const offset = zone.replace(/^([+-]\d\d)(\d\d)$/, '$1:$2');
  const parsed = Date.parse(`${time}.${fraction.slice(0, 3).padEnd(3, '0')}${offset}`);
  return time && !Number.isNaN(parsed) ? parsed : undefined;
}

/** How often Windows has reset the display driver in the last minutes. Other systems keep no such log. */
export async function countRecentDriverResets(): Promise<number | undefined> {
  if (process.platform !== 'win32') return undefined;
  const query = ['qe', 'System', `/q:${resetEvents}`, '/c:10', '/rd:true', '/f:xml'];
  const answer = await promisify(execFile)('wevtutil', query, { timeout: 3000, windowsHide: true }).catch(
    () => undefined,
  );
  const isRecent = (record: string) => Date.now() - (parseTdrEventTime(record) ?? 0) < recentMs;
  return answer?.stdout.split('</Event>').filter(isRecent).length;
}

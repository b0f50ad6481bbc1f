import { readFile } from 'node:fs/promises';
import type { Browser } from 'playwright';

/** Of some processes, in bytes; what they share counts once. One that has just ended has none. */
export async function memoryOfProcesses(ids: readonly number[]): Promise<number> {
  const accounts = await Promise.all(
    ids.map(id => readFile(`/proc/${id}/smaps_rollup`, 'utf8').catch(() => '')),
  );
  return accounts.reduce((sum, account) => sum + Number(/^Pss:\s+(\d+)/m.exec(account)?.[1] ?? 0) * 1024, 0);
}

/** Answers how to read the memory of all of a browser's processes, and of others beside them. */
export async function memoryOf(
  browser: Browser | null,
  others: readonly number[] = [],
): Promise<() => Promise<number>> {
  const session = await browser?.newBrowserCDPSession();
  if (!session) throw new Error('The browser tells nothing of its processes');
  return async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return memoryOfProcesses([...processInfo.map(({ id }) => id), ...others]);
  };
}

export async function peakDuring(
  memory: () => Promise<number>,
  work: () => Promise<unknown>,
): Promise<number> {
  const readings: Promise<number>[] = [];
  const timer = setInterval(() => readings.push(memory()), 250);
  await work().finally(() => clearInterval(timer));
  return Math.max(...(await Promise.all(readings)));
}

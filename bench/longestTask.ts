import { recordNetwork } from '@tests/journeys/networkRecord';
import type { Page } from 'playwright';

interface TraceEvent {
  pid: number;
  tid: number;
  /** Microseconds on the clock, and of the thread itself. */
  dur?: number;
  tdur?: number;
  args: { name?: string };
}

/**
 * The longest time for which the page's main thread was held by one task, in milliseconds. On the thread's own clock a busy
 * machine changes nothing, but not every system counts what it does for the thread itself, such as giving it memory.
 */
export async function longestTask(
  page: Page,
  work: () => Promise<unknown>,
  clock: 'thread' | 'wall' = 'thread',
): Promise<number> {
  const browser = page.context().browser();
  await recordNetwork(page, 'disable');
  await browser?.startTracing(page, { categories: ['toplevel', '__metadata'] });
  await work();
  const trace = JSON.parse(String(await browser?.stopTracing())) as { traceEvents: TraceEvent[] };
  await recordNetwork(page, 'enable');
  const threads = trace.traceEvents.filter(({ args }) => args.name === 'CrRendererMain');
  // What promises have waiting runs after its task, as an event of its own.
  const tasks = trace.traceEvents.filter(({ pid, tid }) =>
    threads.some(thread => thread.pid === pid && thread.tid === tid),
  );
  return Math.max(...tasks.map(({ dur = 0, tdur = 0 }) => (clock === 'wall' ? dur : tdur) / 1000));
}

import { recordNetwork } from '@tests/journeys/networkRecord';
import type { Page } from 'playwright';

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds on the clock, and of the thread itself. */
  ts: number;
  dur?: number;
  tdur?: number;
  args: { name?: string };
}

/** What the page's main thread did meanwhile, with the page's own marks. */
async function traceMainThread(page: Page, work: () => Promise<unknown>): Promise<TraceEvent[]> {
  const browser = page.context().browser();
  await recordNetwork(page, 'disable');
  await browser?.startTracing(page, { categories: ['toplevel', 'blink.user_timing', '__metadata'] });
  await work();
  const trace = JSON.parse(String(await browser?.stopTracing())) as { traceEvents: TraceEvent[] };
  await recordNetwork(page, 'enable');
  const threads = trace.traceEvents.filter(({ args }) => args.name === 'CrRendererMain');
  // What promises have waiting runs after its task, as an event of its own.
  return trace.traceEvents.filter(({ pid, tid }) =>
    threads.some(thread => thread.pid === pid && thread.tid === tid),
  );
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
  const events = await traceMainThread(page, work);
  return Math.max(...events.map(({ dur = 0, tdur = 0 }) => (clock === 'wall' ? dur : tdur) / 1000));
}

/**
 * How long the page's main thread worked for each frame, in milliseconds of the thread itself. The page calls
 * `performance.mark('frame')` as each one begins, and once more at the end.
 */
export async function workInFrames(page: Page, work: () => Promise<unknown>): Promise<number[]> {
  const events = await traceMainThread(page, work);
  const starts = events.filter(({ name }) => name === 'frame').map(({ ts }) => ts);
  const tasks = events.filter(({ name }) => name.endsWith('::RunTask'));
  // The task that a frame begins in draws it, too.
  return starts.slice(1).map((next, index) => {
    const own = tasks.filter(({ ts, dur = 0 }) => ts + dur > (starts[index] ?? 0) && ts + dur <= next);
    return own.reduce((sum, { tdur = 0 }) => sum + tdur, 0) / 1000;
  });
}

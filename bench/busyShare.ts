import type { Page } from 'playwright';
import { wait } from '@/common/async';

/** How much of the time the page's main thread was at work, in percent. */
export async function busyShare(page: Page, ms: number): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // In time of the thread itself, so that a busy machine changes nothing.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    const of = (name: string) => metrics.find(metric => metric.name === name)?.value ?? 0;
    return { worked: of('TaskDuration'), at: of('Timestamp') };
  };
  const before = await read();
  await wait(ms);
  const after = await read();
  return (100 * (after.worked - before.worked)) / (after.at - before.at);
}

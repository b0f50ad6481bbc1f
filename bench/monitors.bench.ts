/** What the monitors and the telemetry cost a page on which nothing happens. The whole page is measured, in its own window. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from '@tests/journeys/freePort';
import { startHost } from '@tests/journeys/hostProcess';
import { chromium, type Page } from 'playwright';
import { wait } from '@/common/async';
import { busyShare } from './busyShare';
import { printVerdict } from './measure';

const limit = 1;
const settleMs = 4000;
const watchMs = 15_000;

async function measure(name: string, page: Page): Promise<void> {
  await wait(settleMs);
  const share = await busyShare(page, watchMs);
  printVerdict(`monitors: ${name}: main thread ${share.toFixed(2)} % busy (limit ${limit} %)`, share < limit);
}

const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
const port = await freePort();
const host = startHost([], {
  TAVREL_USER_DATA: folder,
  TAVREL_BROWSER_SWITCHES: `--headless=new --remote-debugging-port=${port}`,
});
try {
  // From this line on the monitors run. In their first minute they sample the memory most often.
  await host.waitForLine(/\[mem-renderer\]/);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error('no window');
  await measure('idle home', page);

  await page.getByRole('button', { name: /^创建新项目/ }).click();
  await page.getByLabel('项目名称').fill('空闲');
  await page.keyboard.press('Enter');
  await page.locator('.react-flow__pane').waitFor();
  await page.getByRole('button', { name: /^打开TavrelAgent/ }).waitFor();
  await measure('idle project', page);
} finally {
  await host.stop();
  await rm(folder, { recursive: true, force: true, maxRetries: 3 });
}

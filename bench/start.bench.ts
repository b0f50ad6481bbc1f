/** From the start of the host to the first drawn page, against the same browser drawing an empty page. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startHost } from '@tests/journeys/hostProcess';
import { attachToPage, type TargetInfo } from '@/host/shell/browser/browserPage';
import { startBrowser } from '@/host/shell/browser/browserProcess';
import { findChromium } from '@/host/systemPrograms.mjs';
import { compareTimes } from './measure';

const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
const program = findChromium() ?? 'chromium';
const headless = '--headless=new';

async function openStudio(): Promise<number> {
  const started = performance.now();
  const host = startHost([], {
    TAVREL_USER_DATA: join(folder, 'studio'),
    TAVREL_BROWSER_SWITCHES: headless,
    // Build machines name their whole store of certificates here, and Node parses it before it runs any code:
    // 60 ms that are neither the studio's nor a user's.
    NODE_EXTRA_CA_CERTS: '',
  });
  await host.waitForLine(/ready-to-show/);
  const time = performance.now() - started;
  await host.stop();
  return time;
}

async function openEmptyPage(): Promise<number> {
  const started = performance.now();
  const { pipe, stop } = startBrowser({
    program,
    profile: join(folder, 'empty'),
    address: 'data:text/html,.',
    size: { width: 1400, height: 900 },
    switches: [headless],
  });
  const drawn = new Promise<void>(resolve => {
    pipe.on('Page.lifecycleEvent', ({ name }: { name: string }) => {
      if (name === 'firstContentfulPaint') resolve();
    });
  });
  const opened = new Promise<TargetInfo>(resolve => {
    pipe.on('Target.targetCreated', ({ targetInfo }: { targetInfo: TargetInfo }) => {
      if (targetInfo.type === 'page') resolve(targetInfo);
    });
  });
  pipe.tell('Target.setDiscoverTargets', { discover: true });
  const page = await attachToPage(pipe, (await opened).targetId);
  await page.send('Page.enable');
  await page.send('Page.setLifecycleEventsEnabled', { enabled: true });
  await drawn;
  const time = performance.now() - started;
  await stop();
  return time;
}

await compareTimes({
  name: 'start: first drawn page',
  reference: 'the same browser drawing an empty page',
  limit: 2,
  ours: openStudio,
  theirs: openEmptyPage,
});
await rm(folder, { recursive: true, force: true });

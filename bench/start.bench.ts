import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startHost } from '@tests/journeys/hostProcess';
import { startBrowser } from '@/host/shell/browserProcess';
import { findChromium } from '@/host/systemPrograms.mjs';
import { compareTimes } from './measure';

const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
const program = findChromium();
if (!program) throw new Error('no browser');

async function openStudio(): Promise<number> {
  const started = performance.now();
  const host = startHost([], {
    TAVREL_USER_DATA: join(folder, 'studio'),
    TAVREL_BROWSER_SWITCHES: '--headless=new',
  });
  await host.waitForLine(/ready-to-show/);
  const time = performance.now() - started;
  await host.stop();
  return time;
}

async function openEmptyPage(): Promise<number> {
  const started = performance.now();
  const browser = startBrowser({
    program: program as string,
    profile: join(folder, 'empty'),
    address: 'data:text/html,.',
    size: { width: 1400, height: 900 },
    switches: ['--headless=new'],
  });
  const { pipe } = browser;
  const drawn = new Promise<void>(resolve => {
    pipe.on('Target.attachedToTarget', (_: unknown) => {});
    pipe.on('Page.lifecycleEvent', ({ name }: { name: string }) => {
      if (name === 'firstContentfulPaint') resolve();
    });
  });
  const stop = pipe.on(
    'Target.targetCreated',
    async ({ targetInfo }: { targetInfo: { type: string; targetId: string } }) => {
      if (targetInfo.type !== 'page') return;
      stop();
      const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
        targetId: targetInfo.targetId,
        flatten: true,
      });
      await pipe.send('Page.enable', {}, sessionId);
      await pipe.send('Page.setLifecycleEventsEnabled', { enabled: true }, sessionId);
    },
  );
  await pipe.send('Target.setDiscoverTargets', { discover: true });
  await drawn;
  const time = performance.now() - started;
  await browser.stop();
  return time;
}

await compareTimes({
  name: 'start to first drawn page',
  reference: 'the same browser opening an empty page',
  ours: openStudio,
  theirs: openEmptyPage,
});
await rm(folder, { recursive: true, force: true });

/** 2,000 small calls over the bridge, all at once, against as many bare WebSocket echoes in the same page. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from '@tests/journeys/freePort';
import { startHost } from '@tests/journeys/hostProcess';
import { chromium } from 'playwright';
import { findChromium } from '@/host/systemPrograms.mjs';
import { compareTimes } from './measure';

const calls = 2000;
const folder = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
const host = startHost(['--no-window'], {
  TAVREL_USER_DATA: folder,
  TAVREL_PORT: String(await freePort()),
});
const address = await host.address();

const echo = spawn(
  process.execPath,
  [
    '--input-type=module',
    '--eval',
    `import { WebSocketServer } from 'ws';
    const server = new WebSocketServer({ port: 0, host: '127.0.0.1' }, () => console.log(server.address().port));
    server.on('connection', socket => socket.on('message', text => socket.send(String(text))));`,
  ],
  { stdio: ['ignore', 'pipe', 'inherit'] },
);
const [echoPort] = (await once(echo.stdout, 'data')) as [Buffer];

const browser = await chromium.launch({
  executablePath: findChromium(),
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
});
const page = await browser.newPage();
await page.goto(address);
await page.waitForLoadState('networkidle');

await compareTimes({
  name: `bridge: ${calls} small calls`,
  reference: 'bare WebSocket echoes',
  limit: 2,
  rounds: 15,
  ours: () =>
    page.evaluate(async count => {
      const bridge = globalThis.DesktopBridge;
      const started = performance.now();
      await Promise.all(Array.from({ length: count }, () => bridge?.getAppInstallDir?.()));
      return performance.now() - started;
    }, calls),
  theirs: () =>
    page.evaluate(
      async ({ count, port }) => {
        const socket = new WebSocket(`ws://127.0.0.1:${port}`);
        await new Promise(resolve => socket.addEventListener('open', resolve));
        const started = performance.now();
        await new Promise<void>(resolve => {
          let received = 0;
          socket.onmessage = () => {
            if (++received === count) resolve();
          };
          for (let call = 0; call < count; call++) socket.send(`{"call":${call},"channel":"echo","args":[]}`);
        });
        const time = performance.now() - started;
        socket.close();
        return time;
      },
      { count: calls, port: Number(echoPort) },
    ),
});

await browser.close();
echo.kill();
await host.stop();
await rm(folder, { recursive: true, force: true });

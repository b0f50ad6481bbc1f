import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium, type Page } from 'playwright';
import { createServer } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../../scripts/system-programs.mjs';

const root = join(import.meta.dirname, '../..');

/** Serves the source to a browser, always on the same origin. */
async function serveSource(): Promise<string> {
  const server = await createServer({
    root,
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    optimizeDeps: { entries: ['src/projects/services.ts'] },
    logLevel: 'error',
  });
  await server.listen();
  onTestFinished(() => server.close());
  return server.resolvedUrls?.local[0] ?? '';
}

/** A browser that keeps its profile, and all of whose processes can be ended at one blow. */
async function openBrowser(profile: string) {
  const browser = spawn(
    findChromium() ?? '',
    [
      ...['--headless=new', '--remote-debugging-port=0', '--no-first-run', `--user-data-dir=${profile}`],
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      // The browser's own start page waits for the network, and whoever connects waits for that page.
      'about:blank',
    ],
    { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
  );
  const exited = once(browser, 'exit');
  const kill = async () => {
    if (browser.exitCode === null && browser.signalCode === null)
      process.kill(-(browser.pid as number), 'SIGKILL');
    await exited;
  };
  onTestFinished(kill);
  for await (const line of createInterface(browser.stderr)) {
    const [, endpoint] = /listening on (ws:.+)/.exec(line) ?? [];
    if (!endpoint) continue;
    // A pipe that nobody reads fills, and holds the browser.
    setImmediate(() => browser.stderr.resume());
    return { kill, context: (await chromium.connectOverCDP(endpoint)).contexts()[0] };
  }
  throw new Error('the browser did not start');
}

const inPage = <Result>(page: Page, body: string) =>
  page.evaluate(`(async () => {
    globalThis.DesktopBridge = {};
    const { projectManager } = await import('/src/projects/services.ts');
    ${body}
  })()`) as Promise<Result>;

test('a browser that is killed while it saves has the last state that was reported as saved, whole', async () => {
  const address = await serveSource();
  const profile = await mkdtemp(join(tmpdir(), 'tavrel-killed-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true }));

  let reported = 0;
  for (const savesBeforeKill of [2, 7, 0]) {
    const { context, kill } = await openBrowser(profile);
    const page = await context?.newPage();
    if (!page) throw new Error('no page');
    // Any text that the server has will do as an empty page of its origin.
    await page.goto(`${address}package.json`);
    const states = await inPage<number[]>(
      page,
      `return ((await projectManager.loadProject('p'))?.nodes ?? []).map(node => node.data.state);`,
    );
    expect(new Set(states).size).toBeLessThanOrEqual(1);
    expect(states).toHaveLength(reported > 0 ? 2000 : 0);
    expect(states[0] ?? 0).toBeGreaterThanOrEqual(reported);

    if (savesBeforeKill === 0) break;

    const last = reported + savesBeforeKill;
    const enough = new Promise<void>(resolve =>
      page.on('console', message => {
        const [, state] = /^saved (\d+)$/.exec(message.text()) ?? [];
        if (state) reported = Number(state);
        if (reported >= last) resolve();
      }),
    );
    inPage(
      page,
      `for (let state = ${states[0] ?? 0} + 1; ; state++) {
        const nodes = Array.from({ length: 2000 }, (_, place) => ({ id: 'n' + place, data: { state } }));
        await projectManager.saveProjectLocal('p', { nodes, connections: [], projectName: 'p' });
        console.log('saved ' + state);
      }`,
    ).catch(() => {});
    await enough;
    await kill();
  }
}, 120_000);

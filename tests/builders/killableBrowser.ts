import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright';
import { createServer } from 'vite';
import { onTestFinished } from 'vitest';
import { findChromium } from '../../scripts/system-programs.mjs';

const root = join(import.meta.dirname, '../..');

/** Serves the source to a browser, always on the same origin. */
export async function serveSource(entry: string): Promise<string> {
  const server = await createServer({
    root,
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    optimizeDeps: { entries: [entry] },
    logLevel: 'error',
  });
  await server.listen();
  onTestFinished(() => server.close());
  return server.resolvedUrls?.local[0] ?? '';
}

/** A browser that keeps its profile, and all of whose processes can be ended at one blow. */
export async function openBrowser(profile: string) {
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

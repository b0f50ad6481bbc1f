import { join } from 'node:path';
import { chromium, type Page } from 'playwright';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';

type Run = <Result = void>(call: string) => Promise<Result>;

/** Hands out an empty page, and a way to run what a module of this folder exports in it. */
export async function withSourcePage(module: string, work: (run: Run, page: Page) => Promise<void>) {
  const server = await createServer({
    root: join(import.meta.dirname, '..'),
    // Nothing may load the page anew while it is measured: no changed file, and no package found late.
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    optimizeDeps: { entries: [`bench/${module}`] },
    logLevel: 'error',
  });
  await server.listen();
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const page = await browser.newPage();
    // Any text that the server has will do as an empty page of its origin.
    await page.goto(`${server.resolvedUrls?.local[0]}package.json`);
    const run: Run = call => page.evaluate(`import('/bench/${module}').then(page => page.${call})`);
    await work(run, page);
  } finally {
    await browser.close();
    await server.close();
  }
}

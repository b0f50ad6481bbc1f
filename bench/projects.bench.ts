import { join } from 'node:path';
import { chromium } from 'playwright';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import { longestTask } from './longestTask';
import { compareTimes, median, printVerdict } from './measure';

const server = await createServer({
  root: join(import.meta.dirname, '..'),
  // Nothing may load the page anew while it is measured: no changed file, and no package found late.
  server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  optimizeDeps: { entries: ['bench/projects.page.ts'] },
  logLevel: 'error',
});
await server.listen();
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  // Any text that the server has will do as an empty page of its origin.
  await page.goto(`${server.resolvedUrls?.local[0]}package.json`);
  const run = <Result = void>(call: string) =>
    page.evaluate(`import('/bench/projects.page.ts').then(page => page.${call}())`) as Promise<Result>;

  await run('prepareProject');
  const pauses: { whole: number; change: number; put: number }[] = [];
  for (let round = 0; round < 5; round++) {
    await run('drawCanvas');
    const whole = await longestTask(page, () => run('save'), 'wall');
    await run('changeOneNode');
    const change = await longestTask(page, () => run('save'), 'wall');
    pauses.push({ whole, change, put: await longestTask(page, () => run('put'), 'wall') });
  }
  const pauseOf = (kind: 'whole' | 'change' | 'put') => Math.round(median(pauses.map(pause => pause[kind])));
  printVerdict(
    `projects: saving 5,000 nodes and 8,000 edges holds the page for ${pauseOf('whole')} ms at a time, and for ` +
      `${pauseOf('change')} ms after one change (limit 50 ms; written to its database by the page: ${pauseOf('put')} ms)`,
    Math.max(pauseOf('whole'), pauseOf('change')) <= 50,
  );

  await run('keepAsText');
  await compareTimes({
    name: 'projects: opening 5,000 nodes and 8,000 edges',
    limit: 2,
    reference: 'reading and parsing the same JSON from the page’s database',
    ours: () => run<number>('timeOpening'),
    theirs: () => run<number>('timeParsing'),
  });
} finally {
  await browser.close();
  await server.close();
}

import { execFile } from 'node:child_process';
import { copyFile, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { type BrowserContext, chromium } from 'playwright';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import type { PlannedClip } from './export.page';
import { compareTimes, printVerdict } from './measure';

const CLIPS = 10;
const CLIP_SECONDS = 0.5;

const folder = await mkdtemp(join(tmpdir(), 'tavrel-export-'));
const sources = Array.from({ length: CLIPS }, (_, index) => join(folder, `film${index}.mp4`));
const ffmpeg = (line: string) =>
  promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...line.split(' ')], { cwd: folder });

const plan = (count: number): PlannedClip[] =>
  Array.from({ length: count }, (_, index) => ({ source: index % CLIPS, from: 0.2, length: CLIP_SECONDS }));

async function makeSources(): Promise<void> {
  // Grain, as a camera has it: without it the encoders would have next to nothing to do.
  const picture = 'testsrc2=s=1920x1080:r=30,noise=alls=6:allf=t';
  await ffmpeg(
    `-f lavfi -i ${picture} -f lavfi -i sine=r=48000 -t 1.2 -ac 2 -preset veryfast -b:v 12M film.mp4`,
  );
  await Promise.all(sources.map(path => copyFile(join(folder, 'film.mp4'), path)));
}

async function timeFfmpeg(clips: PlannedClip[], bitRate: number): Promise<number> {
  const inputs = clips.map(({ source, from, length }) => `-ss ${from} -t ${length} -i film${source}.mp4`);
  const codecs = `-c:v libx264 -b:v ${Math.round(bitRate)} -c:a libopus`;
  const start = performance.now();
  await ffmpeg(`${inputs.join(' ')} -filter_complex concat=n=${clips.length}:v=1:a=1 ${codecs} cut.mp4`);
  return performance.now() - start;
}

/** Of all the browser's processes, in bytes; what they share counts once. */
async function memoryOf(context: BrowserContext): Promise<() => Promise<number>> {
  const session = await context.browser()?.newBrowserCDPSession();
  if (!session) throw new Error('The browser tells nothing of its processes');
  return async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const accounts = await Promise.all(
      processInfo.map(({ id }) => readFile(`/proc/${id}/smaps_rollup`, 'utf8').catch(() => '')),
    );
    return accounts.reduce(
      (sum, account) => sum + Number(/^Pss:\s+(\d+)/m.exec(account)?.[1] ?? 0) * 1024,
      0,
    );
  };
}

async function peakDuring(memory: () => Promise<number>, work: () => Promise<unknown>): Promise<number> {
  const readings: Promise<number>[] = [];
  const timer = setInterval(() => readings.push(memory()), 250);
  await work().finally(() => clearInterval(timer));
  return Math.max(...(await Promise.all(readings)));
}

const server = await createServer({
  root: join(import.meta.dirname, '..'),
  // Nothing may load the page anew while it is measured: no changed file, and no package found late.
  server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  optimizeDeps: { entries: ['bench/export.page.ts'] },
  logLevel: 'error',
});
await Promise.all([server.listen(), makeSources()]);
// With a profile on disk, like the studio's: a private window keeps its files in memory.
const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
  executablePath: findChromium(),
});
try {
  const page = await context.newPage();
  // Any text that the server has will do as an empty page of its origin.
  await page.goto(`${server.resolvedUrls?.local[0]}package.json`);
  await page.evaluate(`document.body.innerHTML = '<input type="file" multiple>'`);
  await page.setInputFiles('input', sources);
  const exportCut = (clips: PlannedClip[]) =>
    page.evaluate<{ ms: number; bytes: number }>(
      `import('/bench/export.page.ts').then(page => page.exportCut(${JSON.stringify(clips)}))`,
    );

  let bitRate = 0;
  await compareTimes({
    name: `export: a 1080p cut of ${CLIPS} clips as MP4`,
    reference: 'ffmpeg making the same cut with H.264 at the same bit rate',
    limit: 1,
    rounds: 3,
    async ours() {
      const { ms, bytes } = await exportCut(plan(CLIPS));
      bitRate = (bytes * 8) / (CLIPS * CLIP_SECONDS);
      return ms;
    },
    theirs: () => timeFfmpeg(plan(CLIPS), bitRate),
  });

  if (process.platform === 'linux') {
    const memory = await memoryOf(context);
    const short = await peakDuring(memory, () => exportCut(plan(CLIPS)));
    const long = await peakDuring(memory, () => exportCut(plan(CLIPS * 10)));
    const [shortMb, longMb] = [short, long].map(bytes => Math.round(bytes / 2 ** 20));
    printVerdict(
      `export: a cut ten times as long: ${(long / short).toFixed(2)} × the browser’s peak memory ` +
        `(limit 1.25; ${longMb} MB, ${shortMb} MB)`,
      long / short <= 1.25,
    );
  }
} finally {
  await context.close();
  await server.close();
  await rm(folder, { recursive: true, force: true });
}

/*
 * Times the browser's export of a cut against ffmpeg making the same one, and on Linux compares
 * the peak memory of a short and a long export. One PlannedCut describes a cut to both sides: the
 * page gets it as JSON, and describeCut turns it into inputs and filters for ffmpeg. Sources,
 * subtitles, ffmpeg's results and the browser's profile share one temporary folder.
 */
import { execFile } from 'node:child_process';
import { copyFile, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from 'playwright';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import type { PlannedCut } from './export.page';
import { compareTimes, printVerdict } from './measure';
import { memoryOf, peakDuring } from './memory';

const CLIPS = 10;
const CLIP_SECONDS = 0.5;

const folder = await mkdtemp(join(tmpdir(), 'tavrel-export-'));
const sources = Array.from({ length: CLIPS }, (_, index) => join(folder, `film${index}.mp4`));
/**
 * The line is split at spaces, so no argument can contain one. Files are named relative to the
 * folder, which is the working directory.
 */
const ffmpeg = (line: string) =>
  promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...line.split(' ')], { cwd: folder });

/**
 * Clips beyond the first ten use the sources again: clip 10 reads film0. Starting at 0.2 s leaves
 * room in the 1.2 s source for a dissolve to reach 0.2 s past either end.
 */
const plan = (count: number): PlannedCut => ({
  clips: Array.from({ length: count }, (_, index) => ({
    source: index % CLIPS,
    from: 0.2,
    length: CLIP_SECONDS,
  })),
});

/** No frame is without a caption. */
const captioned: PlannedCut = {
  ...plan(CLIPS),
  captions: Array.from({ length: CLIPS * CLIP_SECONDS }, (_, at) => ({
    text: `第 ${at + 1} 句：海风吹过清晨的港口，渔船正在归来`,
    at,
    length: 1,
  })),
  dissolve: { into: CLIPS / 2, length: 0.4 },
};

async function makeSources(): Promise<void> {
  // Grain, as a camera has it: without it the encoders would have next to nothing to do.
  const picture = 'testsrc2=s=1920x1080:r=30,noise=alls=6:allf=t';
  await ffmpeg(
    `-f lavfi -i ${picture} -f lavfi -i sine=r=48000 -t 1.2 -ac 2 -preset veryfast -b:v 12M film.mp4`,
  );
  await Promise.all(sources.map(path => copyFile(join(folder, 'film.mp4'), path)));
}

async function writeSubtitles({ captions = [] }: PlannedCut): Promise<void> {
  // 3 s becomes 00:00:03,000, with the comma that SRT wants. From 24 hours on, it would start
  // again at zero.
  const stamp = (time: number) => new Date(time * 1000).toISOString().slice(11, 23).replace('.', ',');
  const cues = captions.map(
    ({ text, at, length }, index) => `${index + 1}\n${stamp(at)} --> ${stamp(at + length)}\n${text}\n`,
  );
  await writeFile(join(folder, 'captions.srt'), cues.join('\n'));
}

/** The inputs and the filters that make the same cut. */
function describeCut({ clips, captions, dissolve, zoom }: PlannedCut): string {
  // NaN equals nothing, so without a dissolve no clip matches into or into - 1.
  const { into = Number.NaN, length: overlap = 0 } = dissolve ?? {};
  // The two clips of a dissolve reach past their seam.
  const inputs = clips.map(({ source, from, length }, index) => {
    // With into 5, clip 4 gets 0.2 s more at its end and clip 5 gets 0.2 s more at its start, so
    // each is read for 0.7 s.
    const [before, after] = [into, into - 1].map(side => (index === side ? overlap / 2 : 0)) as [
      number,
      number,
    ];
    return `-ss ${from - before} -t ${length + before + after} -i film${source}.mp4`;
  });
  // The two clips of a dissolve give one piece between them, so ten clips make nine pieces for
  // concat.
  const pieces = clips.flatMap((_, index) => {
    if (index === into) return [];
    return index === into - 1 ? '[picture][sound]' : `[${index}:v][${index}:a]`;
  });
  // A zoom of 1.25 keeps the middle 1536 × 864 of the picture and scales it back to full size.
  const finish = [zoom && `crop=iw/${zoom}:ih/${zoom},scale=1920:1080`, captions && 'subtitles=captions.srt'];
  // The fade starts 0.3 s into the first clip's 0.7 s. Two inputs of 0.7 s that overlap by 0.4 s
  // last 1 s, as long as two clips without a dissolve, so the captions stay in time.
  const filters = [
    dissolve &&
      `[${into - 1}:v][${into}:v]xfade=duration=${overlap}:offset=${CLIP_SECONDS - overlap / 2},format=yuv420p[picture]`,
    dissolve && `[${into - 1}:a][${into}:a]acrossfade=d=${overlap}[sound]`,
    `${pieces.join('')}concat=n=${pieces.length}:v=1:a=1[cut]`,
    `[cut]${finish.filter(Boolean).join() || 'null'}`,
  ];
  return `${inputs.join(' ')} -filter_complex ${filters.filter(Boolean).join(';')}`;
}

async function timeFfmpeg(cut: PlannedCut, bitRate: number): Promise<number> {
  const start = performance.now();
  await ffmpeg(`${describeCut(cut)} -c:v libx264 -b:v ${Math.round(bitRate)} -c:a libopus cut.mp4`);
  return performance.now() - start;
}

const server = await createServer({
  root: join(import.meta.dirname, '..'),
  // Nothing may load the page anew while it is measured: no changed file, and no package found late.
  server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
  optimizeDeps: { entries: ['bench/export.page.ts'] },
  logLevel: 'error',
});
await Promise.all([server.listen(), makeSources(), writeSubtitles(captioned)]);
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
  const exportCut = (cut: PlannedCut) =>
    page.evaluate<{ ms: number; bytes: number }>(
      `import('/bench/export.page.ts').then(page => page.exportCut(${JSON.stringify(cut)}))`,
    );

  const comparisons = [
    { name: `a 1080p cut of ${CLIPS} clips as MP4`, cut: plan(CLIPS), limit: 1, rounds: 3 },
    { name: 'the same with captions throughout and a dissolve', cut: captioned, limit: 1, rounds: 3 },
    { name: 'the same with every clip enlarged', cut: { ...captioned, zoom: 1.25 }, rounds: 1 },
  ];
  for (const { name, cut, ...terms } of comparisons) {
    let bitRate = 0;
    await compareTimes({
      ...terms,
      name: `export: ${name}`,
      reference: 'ffmpeg making the same cut with H.264 at the same bit rate',
      async ours() {
        const { ms, bytes } = await exportCut(cut);
        // A file of 7,500,000 bytes for 5 s gives 12,000,000 bits a second. ffmpeg is given this
        // rate, so ours has to run before theirs.
        bitRate = (bytes * 8) / (CLIPS * CLIP_SECONDS);
        return ms;
      },
      theirs: () => timeFfmpeg(cut, bitRate),
    });
  }

  if (process.platform === 'linux') {
    const memory = await memoryOf(context.browser());
    const short = await peakDuring(memory, () => exportCut(plan(CLIPS)));
    // A hundred clips from the same ten sources, 50 s instead of 5 s: the cut grows while the
    // number of source files stays.
    const long = await peakDuring(memory, () => exportCut(plan(CLIPS * 10)));
    const [shortMb, longMb] = [short, long].map(bytes => Math.round(bytes / 2 ** 20));
    printVerdict(
      `export: a cut ten times as long: ${(long / short).toFixed(2)} × the browser’s peak memory ` +
        `(limit 1.25; ${longMb} MB, ${shortMb} MB)`,
      long / short <= 1.25,
    );
  }
} finally {
  // The browser's profile lies in the folder, so the browser closes before the folder is removed.
  await context.close();
  await server.close();
  await rm(folder, { recursive: true, force: true });
}

/**
 * Puts a marked photo of 7680 × 4320 onto the canvas, as a user does with the image editor: how long that takes against a
 * bare worker that decodes the same file and encodes it as PNG, and the longest time for which the page was held.
 */

import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { button, nodeOnCanvas, openProjectWith } from '@tests/journeys/steps';
import sharp from 'sharp';
import { toAssetUrl } from '@/common/assetUrl';
import { longestTask } from './longestTask';
import { compareTimes, printVerdict } from './measure';
import { startStudio } from './studio';

type Box = { x: number; y: number; width: number; height: number };

const size = { width: 7680, height: 4320 };
const markCount = 50;

async function makePhoto(folder: string): Promise<string> {
  const path = join(folder, 'photo.jpg');
  // Grain, as a camera has it: a flat picture costs the encoder next to nothing.
  const noise = { type: 'gaussian' as const, mean: 128, sigma: 12 };
  const grain = sharp({ create: { ...size, channels: 3, background: 'grey', noise } });
  await writeFile(path, await grain.jpeg({ quality: 92 }).toBuffer());
  return path;
}

/** Lines, frames and texts all over the photo, as its node keeps them. */
function drawMarks(): string {
  const objects = Array.from({ length: markCount }, (_, at) => {
    const place = { left: 300 + (at % 10) * 700, top: 300 + Math.floor(at / 10) * 800 };
    const line = { stroke: '#ef4444', strokeWidth: 16, fill: 'transparent' };
    if (at % 3 === 0) return { type: 'Rect', ...place, ...line, width: 900, height: 600 };
    if (at % 3 === 1) return { type: 'Ellipse', ...place, ...line, rx: 400, ry: 250 };
    return {
      type: 'IText',
      ...place,
      text: `标注 ${at}`,
      fontSize: 160,
      fontWeight: 'bold',
      fill: '#3b82f6',
    };
  });
  return JSON.stringify({ v: 1, t: 1, srcW: size.width, srcH: size.height, objects });
}

/** Runs in a page of its own. */
async function reencode(): Promise<number> {
  const [file] = document.querySelector('input')?.files ?? [];
  const source = `onmessage = async ({ data }) => {
    const bitmap = await createImageBitmap(data);
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    canvas.getContext('2d').drawImage(bitmap, 0, 0);
    postMessage(await canvas.convertToBlob({ type: 'image/png' }));
  }`;
  const start = performance.now();
  const worker = new Worker(URL.createObjectURL(new Blob([source])));
  worker.postMessage(file);
  await new Promise(resolve => {
    worker.onmessage = resolve;
  });
  worker.terminate();
  return performance.now() - start;
}

const { folder, host, browser, stop } = await startStudio();
try {
  const path = await makePhoto(folder);
  const bare = await browser.newPage();
  await bare.setContent('<input type="file">');
  await bare.setInputFiles('input', {
    name: 'photo.jpg',
    mimeType: 'image/jpeg',
    buffer: await readFile(path),
  });

  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  page.setDefaultTimeout(120_000);
  await page.goto(await host.address());
  const photo = node('photo', { image: toAssetUrl(path), imageOverlay: drawMarks() });
  const tools = page.getByRole('toolbar', { name: '编辑工具' });

  async function openEditor() {
    await openProjectWith({ page, folder }, { nodes: [photo], viewport: { x: 300, y: 250, zoom: 1 } });
    await nodeOnCanvas({ page }, 'photo').click({ position: { x: 30, y: 60 } });
    await button({ page }, '编辑图片').click();
    await tools.waitFor();
    await page.getByText('历史 2/2').waitFor();
  }
  /** Looked for beforehand: Playwright searches the page by scripts, which hold it for long. */
  async function findSave() {
    await page.bringToFront();
    const { x, y, width, height } = (await button({ page }, '导入画布').boundingBox()) as Box;
    return async () => {
      const start = performance.now();
      await page.mouse.click(x + width / 2, y + height / 2);
      await page.waitForFunction(() => !document.querySelector('[aria-label="编辑工具"]'));
      return performance.now() - start;
    };
  }

  await compareTimes({
    name: `image: a photo of ${size.width} × ${size.height} with ${markCount} marks onto the canvas`,
    reference: 'a bare worker that decodes the photo and encodes it as PNG',
    limit: 1.5,
    rounds: 3,
    async ours() {
      await openEditor();
      return (await findSave())();
    },
    async theirs() {
      // The browser gives hidden pages less of the processor.
      await bare.bringToFront();
      return bare.evaluate(reencode);
    },
  });

  await openEditor();
  const held = await longestTask(page, await findSave());
  printVerdict(`image: longest task meanwhile: ${held.toFixed(0)} ms (limit 100)`, held <= 100);
} finally {
  await stop();
}

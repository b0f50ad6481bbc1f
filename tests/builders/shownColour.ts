import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { Page } from 'playwright';
import { expect } from 'vitest';

const types: Record<string, string> = { '.mp4': 'video/mp4', '.gif': 'image/gif', '.jpg': 'image/jpeg' };

/** The colour of a picture, or of a film at a time, in the middle of its upper half. */
async function shownColour(page: Page, path: string, at: number): Promise<number[]> {
  const url = `data:${types[extname(path)]};base64,${await readFile(path, 'base64')}`;
  return page.evaluate(
    async ({ url, at }) => {
      const blob = await (await fetch(url)).blob();
      const video = document.createElement('video');
      const canvas = new OffscreenCanvas(3, 4);
      const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
      if (blob.type.startsWith('image/')) context.drawImage(await createImageBitmap(blob), 0, 0, 3, 4);
      else {
        // The first frame comes before the one that is asked for.
        await new Promise((resolve, reject) => {
          video.onloadeddata = () => {
            video.currentTime = at;
          };
          video.onseeked = resolve;
          video.onerror = reject;
          video.preload = 'auto';
          video.src = URL.createObjectURL(blob);
        });
        context.drawImage(video, 0, 0, 3, 4);
      }
      return [...context.getImageData(1, 1, 1, 1).data].slice(0, 3);
    },
    { url, at },
  );
}

/** Judged by a player that reads the tags: ffmpeg would take the same wrong colours back. */
export async function expectShownColour(page: Page, path: string, colour: readonly number[], at = 0.2) {
  const shown = await shownColour(page, path, at);
  const error = Math.max(...colour.map((part, place) => Math.abs(part - (shown[place] ?? 999))));
  expect(error, `${path} shows ${shown}, not ${colour}`).toBeLessThan(14);
}

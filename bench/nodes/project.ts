import { execFile } from 'node:child_process';
import { randomBytes, randomInt } from 'node:crypto';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { node } from '@tests/builders/canvas';
import sharp from 'sharp';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';

/** A column is ten pictures and a film. */
export const grid = { columns: 200, rows: 11, columnWidth: 580, rowHeight: 340 };

/** Blotches of colour that no other picture has, so that no cache can take one for another. */
async function makePicture(path: string, withThumbnail: boolean): Promise<CanvasNodeData> {
  const blotches = sharp(randomBytes(32 * 18 * 3), { raw: { width: 32, height: 18, channels: 3 } });
  const write = async (file: string, width: number, kernel: 'nearest' | 'linear') => {
    await blotches.clone().resize(width, null, { kernel }).jpeg({ optimiseCoding: false }).toFile(file);
    return toAssetUrl(file);
  };
  const image = await write(`${path}.jpg`, 3840, 'nearest');
  return withThumbnail ? { image, thumbnail: await write(`${path}-small.jpg`, 800, 'linear') } : { image };
}

async function makeFilm(path: string): Promise<CanvasNodeData> {
  const source = `color=0x${randomInt(0x100000, 0xffffff).toString(16)}:size=1920x1080:rate=5:duration=1`;
  const file = `${path}.mp4`;
  await promisify(execFile)('ffmpeg', ['-f', 'lavfi', '-i', source, '-preset', 'ultrafast', file]);
  return { video: toAssetUrl(file), localFilePath: file };
}

/** Most pictures have their thumbnail, as results do. One in ten, and every film, must be decoded to get one. */
export function makeMediaNodes(folder: string) {
  const places = Array.from({ length: grid.columns * grid.rows }, (_, index) => index);
  return mapWithLimit(places, availableParallelism(), async index => {
    const [column, row] = [Math.floor(index / grid.rows), index % grid.rows];
    const path = join(folder, `medium-${index}`);
    const data = row === 5 ? await makeFilm(path) : await makePicture(path, row !== 4);
    return node(`node-${index}`, data, {
      at: [column * grid.columnWidth, row * grid.rowHeight],
      style: { width: 533, height: 300 },
    });
  });
}

/*
 * Exercises the helpers behind picture display in a browser: addresses and their keys, the decode
 * gate, size reading, shared smaller copies and plan rendering. Test pictures are drawn on
 * canvases and read back as pixels, so results pass through real encoders and decoders. Where
 * slots or holders are counted, the test makes its own gate or cache, so the shared instances
 * don't disturb the counts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { mediaUrlKey, toDisplayMediaUrl } from '../displayUrl';
import { getImageNaturalSize, readImageBlobSize } from '../naturalSize';
import { renderImagePlan } from '../output/renderImagePlan';
import { awaitDecodeTurn, createDecodeGate } from './decodeGate';
import { acquireDownscaledImage, createDownscaledImageCache } from './downscaledImages';

afterEach(() => void vi.useRealTimers());

/** Red on the left, transparent on the right. */
async function halfRed(width: number, height: number): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'red';
  context.fillRect(0, 0, width / 2, height);
  return URL.createObjectURL(await canvas.convertToBlob());
}

async function pixelOf(blob: Blob, x: number, y: number) {
  const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  // The negative offset moves the wanted pixel onto the single pixel of this canvas.
  context.drawImage(await createImageBitmap(blob), -x, -y);
  return [...context.getImageData(0, 0, 1, 1).data];
}

test.each([
  ['C:\\图片\\a b.png', 'asset:///C:/图片/a b.png'],
  ['file:///C:/%E5%9B%BE%E7%89%87/a%20b.png', 'asset:///C:/图片/a b.png'],
  ['/media/100%#1?.png', 'asset:///media/100%25%231%3F.png'],
  ['file:///media/100%25.png', 'asset:///media/100%25.png'],
  ['https://example.com/a%20b.png?x', 'https://example.com/a%20b.png?x'],
  [undefined, ''],
])('%s is shown as %s', (address, shown) => expect(toDisplayMediaUrl(address)).toBe(shown));

test('long addresses that differ in one place get different keys', () => {
  // Both addresses have 10,001 characters, beyond the 1024 up to which an address is its own key.
  // Their lengths agree, so only the hashes can tell them apart.
  const [a, b] = ['a', 'b'].map(middle => mediaUrlKey(`${'x'.repeat(5000)}${middle}${'x'.repeat(5000)}`));
  expect(a).not.toBe(b);
});

test('no slot of the gate is lost to a view that gave up, timed out or never settled', async () => {
  vi.useFakeTimers();
  const gate = createDecodeGate(1);
  const admitted: string[] = [];
  const ask = (name: string) => awaitDecodeTurn(() => admitted.push(name), gate);
  ask('stuck');
  ask('impatient');
  // Ends its turn at once, but its place in the queue stays and must pass the slot on later.
  ask('gone')();
  await vi.advanceTimersByTimeAsync(2499);
  expect(admitted).toEqual(['stuck']);
  // The clock now stands at 8499 ms. At 2500 "impatient" went ahead without a slot. At 8000 the
  // hold of "stuck" ran out, and its slot passed through the two stale waiters, each of which
  // released it again, until none was held.
  await vi.advanceTimersByTimeAsync(6000);
  expect(admitted).toEqual(['stuck', 'impatient']);
  expect([gate.active(), gate.waiting()]).toEqual([0, 0]);
});

/** As a camera stores a photo that was taken upright. */
function turned(jpeg: Blob): Blob {
  const exif = [0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1];
  const orientation = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0];
  // The segment's length counts its own two bytes: 16 + 16 + 2 = 34.
  const segment = [0xff, 0xe1, 0, exif.length + orientation.length + 2, ...exif, ...orientation];
  return new Blob([jpeg.slice(0, 2), new Uint8Array(segment), jpeg.slice(2)], { type: jpeg.type });
}

test('the size of a large file is read from its start, where that tells it', async () => {
  const canvas = new OffscreenCanvas(1500, 1000);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const grain = context.createImageData(1500, 1000);
  // Noise hardly compresses, which keeps the files above 1 MiB. Every fourth byte is alpha and
  // stays opaque.
  for (let at = 0; at < grain.data.length; at++) grain.data[at] = at % 4 === 3 ? 255 : Math.random() * 255;
  context.putImageData(grain, 0, 0);
  const files = await Promise.all(
    ['image/png', 'image/jpeg', 'image/webp'].map(type => canvas.convertToBlob({ type, quality: 1 })),
  );
  for (const file of files) expect(file.size).toBeGreaterThan(1024 * 1024);
  const [, jpeg = new Blob()] = files;
  expect(await Promise.all([...files, turned(jpeg)].map(readImageBlobSize))).toEqual([
    ...files.map(() => ({ width: 1500, height: 1000 })),
    { width: 1000, height: 1500 },
  ]);
  await expect(readImageBlobSize(new Blob([new Uint8Array(2_000_000)]))).rejects.toThrow('图片加载失败');
});

test('a large picture gets a smaller copy that keeps its transparency, a small one is shown as it is', async () => {
  const src = await halfRed(400, 200);
  const { url, ...source } = await acquireDownscaledImage(src, 100).image;
  expect(source).toEqual({ sourceWidth: 400, sourceHeight: 200 });
  expect(await getImageNaturalSize(url)).toEqual({ width: 100, height: 50 });
  // The copy measures 100 by 50, so x = 90 lies in its transparent half. A copy without alpha
  // would be opaque here.
  expect(await pixelOf(await (await fetch(url)).blob(), 90, 10)).toEqual([0, 0, 0, 0]);
  expect((await acquireDownscaledImage(src, 400).image).url).toBe(src);
});

test('copies that nobody holds are dropped beyond six, and a failure is not remembered', async () => {
  const makeCopy = vi.fn(async () => ({ sourceWidth: 1, sourceHeight: 1, copy: new Blob(['x']) }));
  const acquire = createDownscaledImageCache(makeCopy);
  // The first call fails and falls back to the source address. Its entry is dropped, so the second
  // call makes a copy, which is never released.
  makeCopy.mockRejectedValueOnce(new Error('damaged'));
  expect((await acquire('blob:held', 1).image).url).toBe('blob:held');
  const urls = [(await acquire('blob:held', 1).image).url];
  for (let index = 0; index < 7; index++) {
    const { image, release } = acquire(`blob:${index}`, 1);
    urls.push((await image).url);
    release();
  }
  // The seventh release leaves seven copies unheld, one too many, so the oldest, number 0, is
  // revoked. The held copy doesn't count towards the six, and number 1 survives.
  const alive = await Promise.allSettled(urls.slice(0, 3).map(url => fetch(url)));
  expect(alive.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
});

test('a plan places pieces of the source over its ground', async () => {
  // The red left half of the source shrinks to 10 by 10 and lands on the right half of the output.
  // The left half shows only the ground.
  const pieces = [{ source: 0, rect: { x: 0, y: 0, w: 20, h: 20 }, dest: { x: 10, y: 0, w: 10, h: 10 } }];
  const made = await renderImagePlan(await halfRed(40, 20), {
    plan: () => ({ width: 20, height: 10, background: 'white', pieces, type: 'image/png' }),
  });
  expect([await pixelOf(made, 5, 5), await pixelOf(made, 15, 5)]).toEqual([
    [255, 255, 255, 255],
    [255, 0, 0, 255],
  ]);
});

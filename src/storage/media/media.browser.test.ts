/*
 * Runs the media helpers in a real browser, since they depend on its canvas, image decoder, video
 * player and recorder. Pictures are drawn on the spot and one short clip is recorded before the
 * tests, so that no fixture files are needed. Tests of the desktop edition install a fake bridge,
 * which is removed after each test; those of the browser edition replace members of
 * `platformHost.media` instead.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { recentOperations } from '@/common/recentOperations';
import { platformHost } from '@/platform/platformHost';
import { assetReadError, lendObjectUrl, resolveAssetObjectUrl } from './assetBytes';
import { resolveAssetUrl } from './displayUrl';
import { createVideoFrameGrabber } from './frameGrabber';
import { canvasSafeImageSource, decodeImageBlob, loadCanvasSafeImage } from './images';
import { generateThumbnail } from './offThreadThumbnail';
import { resolveCanvasSafeUrl } from './streamUrl';
import { extractFrameFromVideo } from './videoFrame';
import { loadVideoMetadata } from './videos';

// Some tests enter the desktop without calling `leave`, and the browser edition's tests further
// down need the bridge gone.
afterEach(() => {
  globalThis.DesktopBridge = undefined;
});

function drawPicture(width: number, height: number) {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#f00';
  context.fillRect(0, 0, width, height);
  return canvas;
}

const picture = (width: number, height: number, type = 'image/png') =>
  new Promise<Blob>(resolve => drawPicture(width, height).toBlob(blob => resolve(blob as Blob), type));

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());

async function sizeOf(dataUrl: string) {
  const { width, height, release } = await canvasSafeImageSource(dataUrl);
  release();
  return [width, height];
}

test('pixels of a drawn asset or web picture can be read back', async () => {
  const buffer = await bytesOf(await picture(4, 4));
  enterDesktop({
    readAssetFile: async () => ({ success: true, buffer, mimeType: 'image/png' }),
    proxyFetch: async () => ({ success: true, buffer, contentType: 'image/png' }),
  });
  // `.invalid` is a reserved domain that never resolves, so the web picture can only come from the
  // bytes that `proxyFetch` hands over. `getImageData` throws on a canvas that was drawn on from a
  // foreign origin without permission, which is what the loaded image must avoid.
  for (const url of ['asset:///a.png', 'https://no-permission.invalid/a.png']) {
    const { img, revoke } = await loadCanvasSafeImage(url);
    const context = drawPicture(4, 4).getContext('2d') as CanvasRenderingContext2D;
    context.drawImage(img, 0, 0);
    expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([255, 0, 0, 255]);
    revoke();
  }
});

test('an asset is read from its address; the host is only asked why it could not be read', async () => {
  const readAssetFile = vi.fn(async () => ({ success: false as const, error: 'gone' }));
  const disk = enterDesktopWithDisk({ readAssetFile });
  onTestFinished(disk.leave);
  // With no file on the disk the address comes back unchanged, and the host's reason is kept for
  // `assetReadError`.
  expect((await resolveAssetObjectUrl('asset:///a.png')).url).toBe('asset:///a.png');
  expect(assetReadError('asset:///a.png')).toBe('gone');
  disk.put('/a.png', 'cat');
  const { url, revoke } = await resolveAssetObjectUrl('asset:///a.png');
  expect(await (await fetch(url)).text()).toBe('cat');
  // A successful read clears the earlier reason. The count stays at one because the host was asked
  // only after the failure, not for the bytes.
  expect([assetReadError('asset:///a.png'), readAssetFile.mock.calls.length]).toEqual([undefined, 1]);
  revoke();
});

test('vector pictures are decoded too; bytes that are no picture say so', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>';
  const decoded = await decodeImageBlob(new Blob([svg], { type: 'image/svg+xml' }));
  // The drawing is enlarged until its longer side is 2048: 20 × 2048 / 30 = 1365.3, rounded to
  // 1365.
  expect([decoded.width, decoded.height]).toEqual([2048, 1365]);
  decoded.release();
  await expect(decodeImageBlob(new Blob(['text']))).rejects.toThrow('图片解码失败');
});

test('in the browser edition a signed video address is used until it runs out', async () => {
  // Only `Date` is faked, so promises and real timers still run while the clock is moved by hand.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  // The number at the end of the address is the count of calls so far, which shows whether an
  // answer was reused or asked for anew.
  const resolveAssetStream = vi.fn(async () => ({
    kind: 'remote',
    url: `https://signed.example/${resolveAssetStream.mock.calls.length}`,
    mimeType: 'video/mp4',
    expiresAt: Date.now() + 300_000,
  }));
  Object.assign(platformHost.media, { resolveAssetStream });
  const ask = async (options = {}) => (await resolveCanvasSafeUrl('asset://video', options)).url.at(-1);
  // `fresh` skips the kept address and replaces it, so later calls get the second one.
  expect([await ask(), await ask(), await ask({ fresh: true })]).toEqual(['1', '1', '2']);
  // The address was given at 0 and expires at 300 s. It is still used at 239 s but no longer at
  // 241 s, so it is given up about a minute early, leaving time to play from it.
  vi.setSystemTime(239_000);
  expect(await ask()).toBe('2');
  vi.setSystemTime(241_000);
  expect(await ask()).toBe('3');
  vi.useRealTimers();
});

test('in the browser edition an asset is shown from its bytes, and stays an asset URL without them', async () => {
  const readAssetBlob = vi.fn(async (url: string) =>
    url.includes('here') ? { success: true, blob: new Blob(['x']) } : { success: false },
  );
  Object.assign(platformHost.media, { readAssetBlob });
  // Both calls start before either has an answer, so they must share one read and one object URL.
  const [first, second] = await Promise.all([
    resolveAssetUrl('asset://here'),
    resolveAssetUrl('asset://here'),
  ]);
  expect(first).toMatch(/^blob:/);
  expect([second, await resolveAssetUrl('asset://here')]).toEqual([first, first]);
  // Counted before the next line, whose failing address causes a read of its own.
  expect(readAssetBlob).toHaveBeenCalledTimes(1);
  expect(await resolveAssetUrl('asset://gone')).toBe('asset://gone');
});

// An asset address may wrap a whole web address in percent-encoding, which is unwrapped; `asset:`
// without the slashes gives null.
test.each([
  ['', null],
  ['asset:abc', null],
  ['asset://https%3A%2F%2Fa.example%2Fb.png', 'https://a.example/b.png'],
  ['https://a.example/b.png', 'https://a.example/b.png'],
])('"%s" resolves to %s', async (url, resolved) => {
  expect(await resolveAssetUrl(url)).toBe(resolved);
});

test('thumbnails are made in the worker; a picture that fits comes back as it is', async () => {
  // The longer side is brought down to 800: 4000 × 0.2 = 800 and 1000 × 0.2 = 200.
  expect(await sizeOf(await generateThumbnail(await picture(4000, 1000)))).toEqual([800, 200]);
  const small = await picture(600, 400);
  // Wrapping the picture in a new blob drops its type, so `image/png` in the answer can't have
  // been copied from the blob.
  expect(await generateThumbnail(new Blob([small]))).toMatch(/^data:image\/png;/);
  await expect(generateThumbnail(new Blob(['text']))).rejects.toThrow('图片加载失败');
  expect(recentOperations()).toEqual([]);
});

let clip: Blob;

beforeAll(async () => {
  const canvas = drawPicture(64, 48);
  document.body.append(canvas);
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: 'video/webm;codecs=vp8' });
  // Without a time slice the recorder hands over its data once, after `stop`, so the first event
  // holds the whole clip. The listener is set before the start so that it can't be missed.
  const recorded = new Promise<Blob>(resolve => {
    recorder.ondataavailable = ({ data }) => resolve(data);
  });
  recorder.start();
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  for (let frame = 0; frame < 12; frame++) {
    // The stream takes a new frame only when the canvas is painted, even in the same colour.
    // Waiting for an animation frame each time gives the clip its length, about 0.2 s at 60 Hz.
    context.fillRect(0, 0, 64, 48);
    await new Promise(requestAnimationFrame);
  }
  recorder.stop();
  clip = await recorded;
  canvas.remove();
});

test('a frame is taken from a video, whose whole file is read when its address does not play', async () => {
  const buffer = await bytesOf(clip);
  const readAssetFile = vi.fn(async () => ({ success: true as const, buffer, mimeType: 'video/webm' }));
  enterDesktop({ readAssetFile });
  expect(await sizeOf(await extractFrameFromVideo('asset:///clip.webm', 0.05))).toEqual([64, 48]);
  // One read shows that the fallback was taken, and that the file was not fetched again for
  // drawing the frame.
  expect(readAssetFile).toHaveBeenCalledTimes(1);
  await expect(extractFrameFromVideo('data:video/mp4;base64,AAAA', 0)).rejects.toThrow(
    /^视频加载失败\(code=\d\)/,
  );
});

test('the length of a recording, which names none, is found, and its last frame is not the first', async () => {
  const { url, revoke } = lendObjectUrl(clip);
  const grabber = await createVideoFrameGrabber(url);
  // `durationSec` is 0 when the player reports no finite length, as it may for recorded WebM, so a
  // positive value shows that loading worked out the real one.
  expect(grabber.durationSec).toBeGreaterThan(0.1);
  // 'last' aims 0.05 s before the end: in a clip of 0.2 s that is 0.15. With an unknown length it
  // would fall to 0, the first frame.
  expect((await grabber.grab('last')).timestamp).toBeGreaterThan(0.05);
  grabber.close();
  revoke();
});

test('a video that never answers fails after the time given', async () => {
  // The host's promise never settles, so only `timeoutMs` can end the load; the limit has to cover
  // reading the file as well as the player.
  enterDesktop({ readAssetFile: () => new Promise(() => {}) });
  const video = document.createElement('video');
  const load = loadVideoMetadata(video, 'asset:///clip.webm', 'video/webm', { timeoutMs: 50 });
  await expect(load).rejects.toThrow('读取视频信息超时');
});

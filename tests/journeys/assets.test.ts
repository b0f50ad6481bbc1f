import { execFileSync } from 'node:child_process';
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { setFault } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page, folder } = studio;
const picture = join(folder, 'picture.png');
/**
 * The space and the Chinese characters make the address one that needs escaping on its way to the
 * file.
 */
const clip = join(folder, '片 段.mp4');

beforeAll(async () => {
  await sharp({ create: { width: 8, height: 6, channels: 3, background: '#f00' } }).toFile(picture);
  // ffmpeg generates both picture and tone itself, so no source film is needed. Twenty seconds
  // leave room for the latest seek below, which goes to second 16.
  const source = [
    '-f',
    'lavfi',
    '-i',
    'testsrc=duration=20:size=320x180:rate=10',
    '-f',
    'lavfi',
    '-i',
    'sine=d=20',
  ];
  execFileSync('ffmpeg', ['-v', 'error', ...source, '-pix_fmt', 'yuv420p', clip]);
});

let count = 0;

/** A picture of its own, so that its request tells which place asked for it. */
async function newPicture() {
  const path = join(folder, `${++count} 号.png`);
  await copyFile(picture, path);
  return `asset://${path}`;
}

// Each function is sent to the page as source text, so it must not refer to anything in this
// module. The address comes in as its argument.
test.each<[string, (address: string) => void]>([
  ['a property', address => Object.assign(new Image(), { src: address })],
  ['an attribute', address => document.createElement('img').setAttribute('src', address)],
  ['a source set', address => Object.assign(new Image(), { srcset: `${encodeURI(address)} 1x` })],
  ['markup', address => document.body.insertAdjacentHTML('beforeend', `<img src="${address}">`)],
  ['a poster', address => Object.assign(document.createElement('video'), { poster: address })],
  [
    'a picture in a drawing',
    address => {
      const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
      const image = document.createElementNS('http://www.w3.org/2000/svg', 'image');
      image.setAttributeNS('http://www.w3.org/1999/xlink', 'xlink:href', address);
      drawing.append(image);
      document.body.append(drawing);
    },
  ],
  [
    'a style property',
    address => {
      // An empty div has no height of its own, and without a box there would be no background to
      // draw and no reason to fetch the picture.
      const element = document.createElement('div');
      element.style.cssText = 'width: 9px; height: 9px';
      element.style.backgroundImage = `url("${address}")`;
      document.body.append(element);
    },
  ],
  [
    'a style property that changes later',
    address => {
      // The address stands only in the custom property. The background names the variable, so the
      // picture is known only once the browser has resolved it.
      document.body.style.setProperty('--picture', `url("${address}")`);
      document.body.style.background = 'var(--picture)';
    },
  ],
  [
    'a style sheet',
    address => {
      const sheet = document.createElement('style');
      sheet.textContent = `html { border-image: url("${address}") 1 }`;
      document.head.append(sheet);
    },
  ],
  [
    'a rule',
    address => {
      const sheet = new CSSStyleSheet();
      sheet.insertRule(`html { background: url("${address}") }`);
      document.adoptedStyleSheets.push(sheet);
    },
  ],
])('an asset address loads from %s', async (_, place) => {
  const address = await newPicture();
  // Read after newPicture has raised the counter: the first picture is "1 号.png", and its request
  // is recognised by "1%20%E5%8F%B7".
  const name = encodeURIComponent(`${count} 号`);
  // The wait begins before the address is placed, because a quick answer would otherwise be over
  // before anyone listened.
  const answered = page.waitForResponse(response => response.url().includes(name));
  await page.evaluate(place, address);
  expect((await answered).status()).toBe(200);
});

test('pages read back what they wrote, and may use the pixels', async () => {
  const address = await newPicture();
  const found = await page.evaluate(async given => {
    const image = new Image();
    image.src = given;
    await image.decode();
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('2d');
    context?.drawImage(image, 0, 0);
    // Reading pixels throws once a canvas has drawn a picture from an origin that does not permit
    // it. Getting 255, the red of #f00, therefore shows both that the picture was drawn and that
    // its pixels are open to the page.
    const [red] = context?.getImageData(0, 0, 1, 1).data ?? [];
    // A browser may give src back with percent escapes, so it is decoded before the comparison.
    // The attribute has to match the address exactly as it was written.
    return { src: decodeURI(image.src), attribute: image.getAttribute('src'), width: image.width, red };
  }, address);
  expect(found).toEqual({ src: address, attribute: address, width: 8, red: 255 });
});

test('requests see the file’s bytes, ranges and true failures', async () => {
  const text = join(folder, 'digits.png');
  // Ten digits make each byte equal to its own offset. Both ends of a range are included, so bytes
  // 2-4 must come back as "234" with status 206.
  await writeFile(text, '0123456789');
  const found = await page.evaluate(async address => {
    const part = await fetch(address, { headers: { Range: 'bytes=2-4' } });
    const xhr = new XMLHttpRequest();
    xhr.open('GET', address);
    await new Promise(resolve => {
      xhr.onload = resolve;
      xhr.send();
    });
    // The last byte has offset 9, so a range from 10 starts past the end and must give 416. Here
    // the header travels in a Request object, not in the options of fetch as above.
    const beyond = await fetch(new Request(address, { headers: { Range: 'bytes=10-' } }));
    const missing = await fetch(`${address}.gone`);
    return [part.status, await part.text(), xhr.responseText, beyond.status, missing.status];
  }, `asset://${text}`);
  expect(found).toEqual([206, '234', '0123456789', 416, 404]);
});

test('many videos play and seek at once, and pictures still load beside them', async () => {
  const seconds = await page.evaluate(async address => {
    const videos = Array.from({ length: 12 }, () => {
      const video = Object.assign(document.createElement('video'), {
        src: address,
        muted: true,
        preload: 'auto',
      });
      document.body.append(video);
      return video;
    });
    // Muted videos may start without a user's gesture; with sound, play() could be rejected by the
    // browser's autoplay rules.
    await Promise.all(videos.map(video => video.play()));
    await Promise.all(
      videos.map((video, index) => {
        // The listener is attached before currentTime is set, so the event cannot be missed. The
        // targets are 5 to 16, a different one for each video.
        const sought = new Promise(resolve => video.addEventListener('seeked', resolve, { once: true }));
        video.currentTime = 5 + index;
        // The first would play on until the last is there.
        video.pause();
        return sought;
      }),
    );
    return videos.map(video => Math.floor(video.currentTime));
  }, `asset://${clip}`);
  expect(seconds).toEqual(Array.from({ length: 12 }, (_, index) => 5 + index));
  const width = await page.evaluate(
    async address => {
      const image = Object.assign(new Image(), { src: address });
      await image.decode();
      return image.width;
    },
    await newPicture(),
  );
  expect(width).toBe(8);
});

test('pictures load while the gateway takes its time over many requests', async () => {
  await setFault(studio, { path: '/v1/slow', kind: 'hang' });
  const loaded = await page.evaluate(
    async ({ sandbox, address }) => {
      const ending = new AbortController();
      const headers = { Authorization: 'Bearer k' };
      // Twenty open requests are more than the six connections that browsers usually allow to one
      // host over HTTP/1.1. If they used up a shared limit, the log request or the picture would
      // wait behind them and the test would time out.
      const waiting = Array.from({ length: 20 }, () =>
        fetch(`${sandbox}/v1/slow`, { method: 'POST', headers, signal: ending.signal }),
      );
      const log = await fetch(`${sandbox}/_sandbox/log`);
      const image = Object.assign(new Image(), { src: address });
      await image.decode();
      // Only now are the hanging requests given up. An answered fetch would have been fulfilled,
      // so twenty rejections show that all of them were still waiting while the log and the
      // picture arrived.
      ending.abort();
      const ends = await Promise.allSettled(waiting);
      return [log.status, image.width, ends.filter(({ status }) => status === 'rejected').length];
    },
    { sandbox: studio.sandbox.address, address: await newPicture() },
  );
  expect(loaded).toEqual([200, 8, 20]);
});

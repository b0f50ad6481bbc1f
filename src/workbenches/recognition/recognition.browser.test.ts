import { expect, test } from 'vitest';
import groupPhoto from '/node_modules/@vladmandic/human/assets/samples.jpg?url';
import { findCutouts } from './cutouts/findCutouts';
import { findObjects } from './detect';
import { faceDetect } from './faces/faceDetect';

const photo = new URL(groupPhoto, location.href).href;
const loadPhoto = async () => createImageBitmap(await (await fetch(photo)).blob());

/** As a share of the whole time, which a busy machine makes longer too. */
async function longestPause(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  let [last, longest] = [start, 0];
  const beat = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }, 10);
  await work().finally(() => clearInterval(beat));
  return longest / (performance.now() - start);
}

test('people and faces of a group photo are found, and the page goes on meanwhile', async () => {
  const pause = await longestPause(async () => {
    const result = await faceDetect(photo);
    expect(result.status === 'ok' && result.faces.length).toBeGreaterThan(0);
  });
  expect(pause).toBeLessThan(0.5);
  const labels = (await findObjects(await loadPhoto())).map(({ label }) => label);
  expect(labels).toContain('person');
  expect(await faceDetect(new Blob(['no picture']))).toMatchObject({ status: 'unavailable' });
});

/** A disc on a striped ground, so that neither has one colour. */
async function drawDisc(): Promise<ImageBitmap> {
  const canvas = new OffscreenCanvas(600, 400);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  for (let x = 0; x < 600; x += 10) {
    context.fillStyle = x % 20 ? '#2060a0' : '#2870b0';
    context.fillRect(x, 0, 10, 400);
  }
  context.fillStyle = '#d04020';
  context.arc(300, 200, 50, 0, 7);
  context.fill();
  return createImageBitmap(canvas);
}

test('a click or a box on a thing cuts out that thing', async () => {
  const picture = await drawDisc();
  const point = { x: 0.5, y: 0.5 };
  const box = { left: 0.38, top: 0.33, width: 0.24, height: 0.34 };
  for (const request of [{ prompt: { point } }, { prompt: { point }, objects: [box] }, { prompt: { box } }]) {
    const [best] = await findCutouts({ picture, ...request });
    const area = best?.mask.filter(Boolean).length ?? 0;
    expect(area / (Math.PI * 50 ** 2)).toBeCloseTo(1, 0);
    expect(best?.bbox.left).toBeCloseTo(250 / 600, 1);
    expect(best?.outline).toMatch(/^M/);
  }
  expect(await findCutouts({ picture, prompt: { point }, objects: [] })).toEqual([]);
});

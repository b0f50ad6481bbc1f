import { expect, test } from 'vitest';
import groupPhoto from '/node_modules/@vladmandic/human/assets/samples.jpg?url';
import { faceDetect } from './faces/faceDetect';

const photo = new URL(groupPhoto, location.href).href;

test('faces of a group are found without the page standing still', async () => {
  let longest = 0;
  let last = performance.now();
  const beat = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 10);
  const result = await faceDetect(photo);
  clearInterval(beat);
  expect(result.status === 'ok' && result.faces.length).toBeGreaterThan(5);
  expect(longest).toBeLessThan(1000);
});

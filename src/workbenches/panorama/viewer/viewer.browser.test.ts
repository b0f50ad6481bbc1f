/*
 * Opens both scenes in a real browser and judges them by the pixels of their captures. The first
 * test checks reading direction, mirroring and colours, the second that the strip's projection
 * keeps proportions.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openSphere } from './sphereScene';
import { openStrip } from './stripScene';

/** Red on the left, blue on the right. */
function picture(width: number, height: number): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#c02040';
  context.fillRect(0, 0, width / 2, height);
  context.fillStyle = '#2040c0';
  context.fillRect(width / 2, 0, width / 2, height);
  return canvas.toDataURL();
}

/**
 * Samples one pixel at a quarter and one at three quarters of the width, halfway down. Dividing by
 * 32 and rounding absorbs small shifts from filtering and JPEG: 192, 32, 64 becomes 6, 1, 2.
 */
async function sidesOf(address: string | undefined) {
  const bitmap = await createImageBitmap(await (await fetch(address ?? '')).blob());
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  return [0.25, 0.75].map(at => {
    const pixel = context?.getImageData(bitmap.width * at, bitmap.height / 2, 1, 1).data ?? [];
    return [...pixel].slice(0, 3).map(value => Math.round(value / 32));
  });
}

function openElement() {
  const element = document.body.appendChild(document.createElement('div'));
  // The 512 x 256 panorama limits the capture by its height, so this 16:9 element yields 455 x
  // 256.
  element.style.cssText = 'width: 320px; height: 180px';
  onTestFinished(() => element.remove());
  return element;
}

const [red, blue] = [
  [6, 1, 2],
  [1, 2, 6],
];

test('a panorama reads from left to right in its own colours, and the other way when it is mirrored', async () => {
  // One set serves both scenes, each of which uses only its own callbacks.
  const shared = {
    isMirrored: false,
    canEdit: true,
    onViewChange() {},
    onYawChange() {},
    onSelectActor() {},
    onUpdateActor() {},
  };
  const sphere = await openSphere(openElement(), {
    ...shared,
    source: picture(512, 256),
    view: { yaw: 180, pitch: 0, fov: 75 },
  });
  expect(await sidesOf(await sphere.captureCurrentView('none'))).toEqual([red, blue]);
  sphere.setMirrored(true);
  // The narrow cut is taken from the centre, where the two colours meet, so both remain in it.
  expect(await sidesOf(await sphere.captureCurrentView('9:16'))).toEqual([blue, red]);
  sphere.dispose();
  // After disposal a capture gives an empty list instead of failing.
  expect(await sphere.captureFourViews()).toEqual([]);

  // Yaw π faces the middle of the picture, so the first of the four views has red on its left.
  const strip = await openStrip(openElement(), { ...shared, source: picture(1024, 128), yaw: Math.PI });
  const four = await strip.captureFourViews();
  expect(await sidesOf(four[0]?.imageUrl)).toEqual([red, blue]);
  // The seam lies behind the viewer.
  expect(await sidesOf(four[2]?.imageUrl)).toEqual([blue, red]);
  strip.dispose();
});

// The ratios cover both cases of `stripShape`: 16:9 and 4 reach the widest fov, while 8 gets a
// narrower one.
test.each([16 / 9, 4, 8])('a strip with a ratio of %d shows a square as a square', async ratio => {
  const [width, height] = [1600, Math.round(1600 / ratio)];
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'white';
  context.fillRect(width / 2 - 30, height / 2 - 30, 60, 60);
  const strip = await openStrip(openElement(), {
    source: URL.createObjectURL(await canvas.convertToBlob()),
    yaw: Math.PI,
    isMirrored: false,
    canEdit: false,
    onYawChange() {},
    onSelectActor() {},
    onUpdateActor() {},
  });
  const shown = await createImageBitmap(
    await (await fetch((await strip.captureCurrentView('none')) ?? '')).blob(),
  );
  strip.dispose();
  const view = new OffscreenCanvas(shown.width, shown.height).getContext('2d');
  view?.drawImage(shown, 0, 0);
  // Counts pixels whose red value, every fourth byte, is above 127, which picks out the white
  // square.
  const lengthOf = (...area: [x: number, y: number, w: number, h: number]) =>
    view?.getImageData(...area).data.filter((value, at) => at % 4 === 0 && value > 127).length ?? 0;
  const across = lengthOf(0, Math.round(shown.height / 2), shown.width, 1);
  const down = lengthOf(Math.round(shown.width / 2), 0, 1, shown.height);
  // With one digit of precision the two lengths may differ by less than 5 percent.
  expect(across / down).toBeCloseTo(1, 1);
});

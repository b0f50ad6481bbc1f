import { expect, test } from 'vitest';
import { neutralAdjustParams } from '@/storage/media/output/grading';
import { gradePicture } from './gradePicture';

test('a graded cut-out keeps its transparent ground', async () => {
  const context = new OffscreenCanvas(80, 80).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillRect(20, 20, 40, 40);
  const cutOut = URL.createObjectURL(await context.canvas.convertToBlob());
  const graded = await gradePicture(cutOut, { ...neutralAdjustParams, vignette: 100 });
  context.reset();
  context.drawImage(await createImageBitmap(graded), 0, 0);
  expect([0, 40].map(at => context.getImageData(at, at, 1, 1).data[3])).toEqual([0, 255]);
});

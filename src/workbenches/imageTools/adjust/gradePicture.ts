import type { AdjustParams } from '@/storage/media/output/grading';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { runPixelJob } from '../../layers/pixels/runPixelJob';
import { readBitmap } from '../../layers/split/pictures';

/** Whether the result must keep transparency. Soft light fills the background, so it doesn't. */
async function isTransparent(picture: Blob, { softLight }: AdjustParams): Promise<boolean> {
  if (picture.type === 'image/jpeg' || softLight > 0) return false;
  return (await runPixelJob('inspect', { picture })).isTransparent;
}

export async function gradePicture(image: string, adjust: AdjustParams): Promise<Blob> {
  const picture = await readBitmap(image);
  const output = (await isTransparent(picture, adjust))
    ? { type: 'image/png' }
    : { type: 'image/jpeg', quality: 0.9, background: '#fff' };
  return renderImagePlan(picture, {
    plan(info) {
      const { width, height, scale } = fitOutputSize(info.width, info.height);
      return { width, height, matrix: { a: scale, d: scale }, adjust, ...output };
    },
  });
}

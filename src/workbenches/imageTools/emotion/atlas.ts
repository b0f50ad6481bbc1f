import { runMediaJob } from '@/models/media/runMediaJob';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { emotionGrid } from './expressions';
import atlasUrl from './expressions.webp?url';
import smallAtlasUrl from './expressionsSmall.webp?url';

const side = 256;

/** Cuts an expression out of the atlas for the image model, as a PNG data URL. */
export async function cropEmotionFrame(row: number, col: number): Promise<string> {
  const answer = await fetch(atlasUrl);
  if (!answer.ok) throw new Error('表情图集加载失败');
  const frame = await renderImagePlan(await answer.blob(), {
    plan: () => ({
      width: side,
      height: side,
      matrix: { e: -side * col, f: -side * row },
      type: 'image/png',
    }),
  });
  return runMediaJob('dataUrl', frame);
}

/** The style that shows an expression of the atlas as an element's background. */
export function emotionFrameStyle({ row, col }: { row: number; col: number }) {
  const place = (at: number) => `${(at * 100) / (emotionGrid - 1)}%`;
  return {
    backgroundImage: `url(${smallAtlasUrl})`,
    backgroundSize: `${emotionGrid * 100}%`,
    backgroundPosition: `${place(col)} ${place(row)}`,
  };
}

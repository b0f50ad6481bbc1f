import { composeLayerCanvas, type DrawItem } from '@/storage/media/output/composeLayerCanvas';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { planBoard } from './board/geometry';
import { planGrid, shownCells } from './grid';
import { backgrounds, type Collage, type CollageLayout, type CollagePicture } from './records';

async function exportGrid(collage: Collage): Promise<Blob | undefined> {
  const plan = planGrid(collage);
  const [first, ...others] = plan?.pictures ?? [];
  if (!plan || !first) return undefined;
  return renderImagePlan(first.sourceUrl, {
    plan: () => plan.job,
    extraSources: others.map(({ sourceUrl }) => sourceUrl),
  });
}

/** A background of one colour. */
async function ground(
  color: string,
  { width, height }: { width: number; height: number },
): Promise<DrawItem> {
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
  context.fillStyle = color;
  context.fillRect(0, 0, 1, 1);
  return { src: await canvas.convertToBlob(), op: { rect: { x: 0, y: 0, width, height }, opacity: 1 } };
}

async function exportBoard(collage: Collage): Promise<Blob | undefined> {
  if (collage.items.length === 0) return undefined;
  const { size, ops } = planBoard(collage);
  const { color } = backgrounds[collage.background];
  const pictures = collage.items.flatMap(({ picture }, at): DrawItem[] => {
    const op = ops[at];
    return op ? [{ src: picture.sourceUrl, op }] : [];
  });
  return composeLayerCanvas(size, [...(color ? [await ground(color, size)] : []), ...pictures], 'png');
}

/** Exports the result as a PNG. Nothing while it has no picture. */
export const exportCollage = (collage: Collage, layout: CollageLayout) =>
  layout === 'grid' ? exportGrid(collage) : exportBoard(collage);

export const picturesOf = (collage: Collage, layout: CollageLayout): CollagePicture[] =>
  layout === 'grid'
    ? shownCells(collage).flatMap(picture => picture ?? [])
    : collage.items.map(({ picture }) => picture);

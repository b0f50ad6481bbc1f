import { failedAt } from '@/common/errors';
import type { PixelSize } from '@/storage/media/naturalSize';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import type { CutPicture } from '../pixels/pixelJobs';
import { runPixelJob } from '../pixels/runPixelJob';
import type { LayerBox } from '../stack/records';
import { UselessAnswerError } from '../work/layerWork';
import { storePicture } from '../work/orders';
import { pixelTag } from './boxes';
import type { ElementKind } from './detectElements';
import { readBitmap } from './pictures';
import type { LayerSplitToolkit } from './toolkit';

/**
 * Splitting with a model that can only paint: it paints the element alone, and the picture without it. These hints tell
 * it what kind of element that is.
 */

const kindHints: Record<ElementKind, string> = {
  text: '这是文字元素，必须保留完整笔画与描边，不要改动字形、不要重新排版、不要补字或漏字',
  subject: '这是画面主体，边缘（含发丝、毛边、半透明区域）要干净准确，不要连带背景色块',
  product: '这是产品实物，保留材质高光与投影细节，投影若与主体相连则一并保留',
  decor: '这是装饰元素，保留其完整形状与半透明效果',
};

export interface PaintedElement {
  name: string;
  kind?: ElementKind;
  bbox?: LayerBox;
  prompt?: string;
}

type Painter = Pick<LayerSplitToolkit, 'generateImage'>;

const placeOf = (bbox: LayerBox | undefined, size: PixelSize) =>
  bbox ? `${pixelTag(bbox, size)} 区域内的` : '';

/**
 * Paints the picture's hidden part behind an element. Outside the boxes the picture stays unchanged. Answers the file's
 * address.
 */
export async function inpaintParentLayer(
  { picture, name, boxes = [] }: { picture: Blob; name: string; boxes?: readonly LayerBox[] },
  { generateImage }: Painter,
): Promise<string> {
  const size = await readImageBlobSize(picture);
  const prompt = [
    `移除这张图中${placeOf(boxes[0], size)}「${name}」，并把它原先遮挡的部分智能补全还原。`,
    '保留图中原有的透明区域（alpha 为 0 的地方仍然要透明），输出 PNG。',
    '补全处要与周围像素自然连续，不要添加新元素，不要改动其他区域，画幅尺寸与原图一致。',
    '背景必须保持完全透明（alpha 为 0），输出带透明背景的 PNG。',
    '这是中间处理步骤：移除了目标后的父层应保持透明，不是输出完整图像。',
  ].join('\n');
  const generated = await generateImage({ prompt, picture });
  if (boxes.length === 0) return generated;
  const painted = await readBitmap(generated);
  return storePicture(
    await runPixelJob('lockBackground', { picture, generated: painted, boxes: [...boxes] }),
  );
}

/**
 * Cuts out one element: from the model's transparent picture of it, or else by comparing the picture with the repaired
 * one.
 */
export async function extractElementLayer(
  { picture, element, repaired }: { picture: Blob; element: PaintedElement; repaired: Promise<string> },
  { generateImage }: Painter,
): Promise<CutPicture> {
  const { name, kind, bbox, prompt } = element;
  const size = await readImageBlobSize(picture);
  const instruction = [
    `把这张图中${placeOf(bbox, size)}「${prompt?.trim() || name}」单独提取为一个独立图层。`,
    '只保留该元素本身的像素，其余区域必须完全透明（alpha 通道为 0），输出带透明背景的 PNG。',
    '不要添加任何新元素、不要改变该元素的形状、颜色、光影和位置，也不要缩放或移动它。',
    '画幅尺寸与原图保持一致，该元素在画面中的位置必须与原图完全对齐。',
    ...(kind ? [kindHints[kind]] : []),
  ].join('\n');
  const generated = await readBitmap(await generateImage({ prompt: instruction, picture }));
  const cutout = await runPixelJob('cropToVisible', { picture: generated });
  if (cutout) return cutout;
  const matte = await runPixelJob('differenceMatte', {
    picture,
    repaired: await readBitmap(await repaired),
    bbox,
    isText: kind === 'text',
  });
  if (!matte) throw new UselessAnswerError('差分兜底未找到有效前景：补全图与原图差异过小，请改用框选或重试');
  return matte;
}

/** Splits by two orders at the same time: the element, and the picture without it. */
export async function splitByPainting(picture: Blob, element: PaintedElement, toolkit: Painter) {
  const { name, bbox } = element;
  const repaired = inpaintParentLayer({ picture, name, boxes: bbox && [bbox] }, toolkit).catch(error => {
    throw failedAt('挖空补全失败', error);
  });
  // This failure is handled where the promise is awaited. Until then it mustn't count as unhandled.
  repaired.catch(() => {});
  const cutout = await extractElementLayer({ picture, element, repaired }, toolkit);
  return { cutout, repaired: await repaired };
}

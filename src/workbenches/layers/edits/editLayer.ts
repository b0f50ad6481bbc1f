import type { OrderRun } from '@/orders/run';
import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';
import { composeLayerCanvas } from '@/storage/media/output/composeLayerCanvas';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import type { PixelBounds } from '@/storage/media/pixels/geometry';
import { outputRatio } from '../../pictureRuns/outputRatio';
import { boxToPixels } from '../pixels/layerPixels';
import type { CutPicture } from '../pixels/pixelJobs';
import { runPixelJob } from '../pixels/runPixelJob';
import type { LayerEditRequest } from '../requests';
import { pixelTag } from '../split/boxes';
import { readBitmap } from '../split/pictures';
import { placePiece } from '../split/pieces';
import type { LayerSplitToolkit } from '../split/toolkit';
import { composeRegion } from '../stack/drawStack';
import type { Layer, LayerBox, LayerStack } from '../stack/records';
import { boxWithin, isBackgroundLayer, patchLayer } from '../stack/stack';
import { UselessAnswerError } from '../work/layerWork';
import { bringPicture, storePicture } from '../work/orders';
import { buildCutPrompt, buildLayerEditPrompt, buildTextSamplePrompt } from './prompts';
import { surroundingsOf } from './surroundings';
import { dividerColor, layOutTextSample, sampleGround } from './textSample';

export interface EditedLayer {
  /** The address of the new bitmap's file. */
  image: string;
  /** The fields of the layer that change together with its bitmap. */
  fields?: Partial<Layer>;
}

interface EditContext {
  stack: LayerStack;
  layer: Layer;
  request: LayerEditRequest;
  toolkit: LayerSplitToolkit;
  orders: OrderRun;
  /**
   * Paints a picture from which the layer is cut out afterwards. Answers an earlier attempt's painting, if there is
   * one.
   */
  paint: LayerSplitToolkit['generateImage'];
  modelId: string;
}

const isWholeFrame = (layer: Layer) =>
  isBackgroundLayer(layer) ||
  (!layer.rotation &&
    [layer.x, layer.y, layer.w - 1, layer.h - 1].every(difference => Math.abs(difference) <= 0.001));

/** Widens a size to the nearest ratio that the model knows, since the model would distort any other. */
function fitRatio(modelId: string, size: PixelSize): PixelSize {
  const [across = 0, down = 0] = (outputRatio(modelId, size) ?? '').split(':').map(Number);
  if (!across || !down) return size;
  const ratio = across / down;
  const { width, height } = size;
  return width / height < ratio
    ? { width: Math.round(height * ratio), height }
    : { width, height: Math.round(width / ratio) };
}

const cutRefusal =
  '当前模型不支持拆分图层，无法单独修改图层。请到「设置 → 模型显示」开启 seedream5.0-pro（官）';

/** Cuts the painted things out of the model's picture. Nothing when the result is empty or opaque. */
async function cutOut(
  picture: Blob,
  prompt: string,
  { orders, toolkit: { splitNatively } }: Pick<EditContext, 'orders' | 'toolkit'>,
): Promise<CutPicture | undefined> {
  if (!splitNatively) throw new Error(cutRefusal);
  const layers = await splitNatively({ picture, prompt });
  const size = await readImageBlobSize(picture);
  const things = layers.length > 1 ? layers.slice(1) : layers;
  const items = await Promise.all(
    things.map(async ({ image, bbox = [0, 0, 1, 1] }) => ({
      src: await readBitmap(await bringPicture(orders, image)),
      op: { rect: boxToPixels(bbox, size), opacity: 1 },
    })),
  );
  return runPixelJob('cropToVisible', { picture: await composeLayerCanvas(size, items, 'png') });
}

const longestRendering = 2048;

/** Shows the model the layer within its surroundings, and cuts only the layer out of the answer. */
async function editInContext(context: EditContext): Promise<EditedLayer> {
  const { stack, layer, request, paint, modelId } = context;
  const { source } = stack;
  const { left, top, width, height } = surroundingsOf(layer, source, size => fitRatio(modelId, size));
  const view = {
    x: left / source.width,
    y: top / source.height,
    w: width / source.width,
    h: height / source.height,
  };
  const scale = Math.min(longestRendering, Math.max(1024, width, height)) / Math.max(width, height);
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const picture = await composeRegion(patchLayer(stack, layer.id, { visible: true }), view, size);
  const { x, y, w, h } = layer;
  const box = boxWithin(view, [x, y, x + w, y + h]);
  const prompt = buildLayerEditPrompt(request, layer.name, pixelTag(box, size));
  const painted = await readBitmap(await paint({ prompt, picture }));
  const cutout = await cutOut(painted, buildCutPrompt(box, layer.name), context);
  if (!cutout) throw new UselessAnswerError('重绘结果没有透明通道，未能抠出图层，请调整描述后重试');
  // The model has seen the layer turned, coloured and transparent: its bitmap contains all that now.
  const seen = { rotation: undefined, adjustments: undefined, opacity: undefined };
  return {
    image: await storePicture(cutout.picture),
    fields: { ...placePiece(cutout.bbox, view, source), ...seen },
  };
}

async function solid([red, green, blue]: readonly [number, number, number]): Promise<Blob> {
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('无法创建 2D 画布上下文');
  context.fillStyle = `rgb(${red},${green},${blue})`;
  context.fillRect(0, 0, 1, 1);
  return canvas.convertToBlob({ type: 'image/png' });
}

/** Crops a picture by bounds that are measured on `canvas`: the picture may have another size. */
const cropAt = (picture: Blob, canvas: PixelSize, { x, y, width, height }: PixelBounds) =>
  renderImagePlan(picture, {
    plan: info => ({
      width,
      height,
      matrix: { a: canvas.width / info.width, d: canvas.height / info.height, e: -x, f: -y },
      type: 'image/png',
    }),
  });

/** Shows the model the old words and has it write the new ones beside them, in the same lettering. */
async function writeAnew(context: EditContext): Promise<EditedLayer> {
  const { stack, layer, request, paint, modelId } = context;
  const { source } = stack;
  const { text = '' } = request;
  const lettering = await readBitmap(layer.image);
  const { color } = await runPixelJob('inspect', { picture: lettering });
  const layout = layOutTextSample({ width: layer.w * source.width, height: layer.h * source.height }, size =>
    fitRatio(modelId, size),
  );
  const { canvas, blank, pick, vertical } = layout;
  const { ground, name: background } = sampleGround(color);
  const sample = await composeLayerCanvas(
    canvas,
    [
      { src: await solid(ground), op: { rect: { x: 0, y: 0, ...canvas }, opacity: 1 } },
      { src: lettering, op: { rect: layout.reference, opacity: 1 } },
      { src: await solid(dividerColor(ground)), op: { rect: layout.divider, opacity: 1 } },
    ],
    'png',
  );
  const prompt = buildTextSamplePrompt({ text, vertical, background });
  const painted = await readBitmap(await paint({ prompt, picture: sample }));
  const written = await cropAt(painted, canvas, pick);
  const cutout = await cutOut(written, buildCutPrompt([0, 0, 1, 1], layer.name), context);
  if (!cutout) throw new UselessAnswerError('没有生成出新文字，请重试');
  const [x1, y1, x2, y2] = cutout.bbox;
  const across = (x: number) => (pick.x + x * pick.width - blank.x) / blank.width;
  const down = (y: number) => (pick.y + y * pick.height - blank.y) / blank.height;
  const box: LayerBox = [across(x1), down(y1), across(x2), down(y2)];
  return {
    image: await storePicture(cutout.picture),
    fields: { ...placePiece(box, layer, source), sourceText: text },
  };
}

/** Has the model change one layer. Edits that can't succeed are refused before anything is paid. */
export async function editLayer(context: EditContext): Promise<EditedLayer> {
  const { layer, request, toolkit } = context;
  if (layer.failed || !layer.image) throw new Error('该图层没有可用的位图，无法重绘');
  const isWhole = isWholeFrame(layer);
  const picture = isWhole ? await readBitmap(layer.image) : undefined;
  // An opaque picture needs no cutting out, and its layer keeps its rotation and colours.
  if (picture && (isBackgroundLayer(layer) || !(await runPixelJob('inspect', { picture })).isTransparent)) {
    return {
      image: await toolkit.generateImage({ prompt: buildLayerEditPrompt(request, layer.name), picture }),
      ...(request.kind === 'retext' && { fields: { sourceText: request.text } }),
    };
  }
  if (!toolkit.splitNatively) throw new Error(cutRefusal);
  return request.kind === 'retext' && !isWhole ? writeAnew(context) : editInContext(context);
}

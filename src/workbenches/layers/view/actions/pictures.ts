import { checkUploadSize } from '@/common/uploadLimits';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { toast } from '@/kit/dialogs/toast';
import { cropImageRect } from '@/models/media/gridSlices';
import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';
import { readPicture } from '@/storage/media/readPicture';
import { createLayerRecord, replacedPrompt, wholeFrame } from '../../stack/records';
import {
  addLayer,
  findLayer,
  isBackgroundLayer,
  patchLayer,
  pushRepaintVersion,
  showVersion,
} from '../../stack/stack';
import { frameOfAdded, middleInShape, reshapeFrame } from '../frames';
import type { LayerChange, LayerHolder } from '../holder';
import { selectLayer } from '../selection';
import { reporting, writeLayerAsset } from './bitmaps';

/** A picture for a layer: a file of the user's, or a picture of the canvas or the library. */
export type PictureSource = File | { url: string; name?: string };

/**
 * Stores a picture for a layer, or its middle in the given shape. Nothing for an unsuitable file, which the user is told.
 */
async function takePicture(
  source: PictureSource,
  shape?: PixelSize,
): Promise<{ image: string; size: PixelSize } | undefined> {
  const refusal =
    source instanceof File && (source.type.startsWith('image/') ? checkUploadSize(source) : '请选择图片文件');
  if (refusal) {
    toast.error(refusal);
    return undefined;
  }
  const picture = await readPicture(source instanceof File ? source : source.url);
  const size = await readImageBlobSize(picture);
  const middle = shape && middleInShape(size, shape);
  if (!middle || (middle.w === size.width && middle.h === size.height))
    return { image: await writeLayerAsset(picture), size };
  const image = await writeLayerAsset(await cropImageRect(await toBitmap(picture), middle));
  return { image, size: { width: middle.w, height: middle.h } };
}

/** Changes the layers, or throws: the node may be at work by the time a picture has loaded. */
function land(holder: LayerHolder, change: LayerChange) {
  if (!holder.change(change)) throw new Error('该节点正在处理，请等当前任务结束');
}

/** Puts another picture into a layer. The layer stays in its place and takes the new picture's shape; a background fills all. */
export const replaceLayerImage = (holder: LayerHolder, layerId: string, source: PictureSource) =>
  reporting('替换失败', async () => {
    const before = holder.read();
    // It has no handles: what it left empty could not be filled by hand.
    const isBackground = before?.layers.some(layer => layer.id === layerId && isBackgroundLayer(layer));
    const taken = await takePicture(source, isBackground ? before?.source : undefined);
    if (!taken) return;
    const stackNow = holder.read();
    if (!stackNow || !findLayer(stackNow, layerId)) throw new Error('图层已不存在，请刷新后重试');
    land(holder, stack => {
      const layer = findLayer(stack, layerId);
      if (!layer) return stack;
      const { x, y, w, h } = isBackground ? wholeFrame : reshapeFrame(layer, taken.size, stack.source);
      const frame = { x, y, w, h };
      const version = { image: taken.image, prompt: replacedPrompt, kind: 'repaint', frame } as const;
      const replaced = layer.repaintHistory ? pushRepaintVersion(stack, layerId, version) : stack;
      return patchLayer(replaced, layerId, { image: taken.image, text: undefined, ...frame });
    });
    toast.success('已替换图层内容');
  });

const nameOf = ({ name = '' }: { name?: string }) => name.replace(/\.\w+$/, '').trim() || '新图层';

/** Adds a picture as the topmost layer. */
export const addPictureLayer = (holder: LayerHolder, source: PictureSource) =>
  reporting('添加图层失败', async () => {
    const taken = await takePicture(source);
    const stack = holder.read();
    if (!taken || !stack) return;
    const layer = createLayerRecord({
      name: nameOf(source),
      image: taken.image,
      origin: 'upload',
      ...frameOfAdded(taken.size, stack.source),
    });
    land(holder, current => addLayer(current, layer));
    selectLayer(holder.nodeId, layer.id);
  });

/** Gives a layer one of its earlier bitmaps again. */
export const restoreRepaintVersion = (holder: LayerHolder, layerId: string, index: number) =>
  reporting('切换版本失败', async () => {
    const stack = holder.read();
    const version = stack && findLayer(stack, layerId)?.repaintHistory?.[index];
    if (!version) return;
    const size = await readImageBlobSize(await readPicture(version.image));
    land(holder, current =>
      showVersion(current, layerId, index, layer => reshapeFrame(layer, size, current.source)),
    );
  });

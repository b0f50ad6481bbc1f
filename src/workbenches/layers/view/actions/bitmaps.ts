import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { mediaExtensionForType } from '@/storage/assets/persistMedia';
import { storeFile } from '@/storage/assets/storeFile';
import { readImagePixels } from '@/storage/media/pixels/readPixels';
import type { Layer, LayerStack } from '../../stack/records';
import { findLayer, isBackgroundLayer, pushRepaintVersion, redrawVersion } from '../../stack/stack';
import { turnFrame } from '../frames';
import type { LayerHolder } from '../holder';
import type { PixelChange } from './pixelChanges';
import type { RecolorOptions } from './recolor';
import { runPixelChange } from './runPixelChange';

const log = createLog('layerSplit');

/** Writes a bitmap into the project's store. */
export async function writeLayerAsset(picture: Blob): Promise<string> {
  return (await storeFile(picture, mediaExtensionForType(picture.type) ?? 'png')).url;
}

/** Does some work, and tells the user if it fails. */
export async function reporting(action: string, work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.warn(`${action}:`, error);
    toast.failure(action, error);
  }
}

/** The last change of each layer's bitmap. Changes wait for each other, so that two quick clicks turn a layer twice. */
const turns = new Map<string, Promise<void>>();

/**
 * Makes a new bitmap from a layer's present one. The result is dropped if the layer has got another bitmap meanwhile.
 */
function changeBitmap(
  holder: LayerHolder,
  layerId: string,
  change: PixelChange,
  land: (stack: LayerStack, layer: Layer, image: string) => LayerStack,
): Promise<void> {
  const work = async () => {
    const stack = holder.read();
    const layer = stack && findLayer(stack, layerId);
    // The background fills the picture, so it can't be turned or mirrored.
    if (!layer || (change.kind !== 'recolor' && isBackgroundLayer(layer))) return;
    const pixels = await readImagePixels(layer.image);
    const image = await writeLayerAsset(await runPixelChange(pixels, change, { givesAway: true }));
    holder.change(stack => {
      const current = findLayer(stack, layer.id);
      return current?.image === layer.image ? land(stack, current, image) : stack;
    });
  };
  const key = `${holder.nodeId} ${layerId}`;
  const action = change.kind === 'recolor' ? '换颜色失败' : '图层变换失败';
  const turn = (turns.get(key) ?? Promise.resolve()).then(() => reporting(action, work));
  turns.set(key, turn);
  return turn.finally(() => turns.get(key) === turn && turns.delete(key));
}

export const rotateLayer90 = (holder: LayerHolder, layerId: string) =>
  changeBitmap(holder, layerId, { kind: 'turn' }, (stack, layer, image) =>
    redrawVersion(stack, layerId, { ...turnFrame(layer, stack.source), image }),
  );

export const flipLayer = (holder: LayerHolder, layerId: string, direction: 'horizontal' | 'vertical') =>
  changeBitmap(holder, layerId, { kind: 'mirror', direction }, (stack, _, image) =>
    redrawVersion(stack, layerId, { image }),
  );

export const applyRecolor = (holder: LayerHolder, layerId: string, options: RecolorOptions) =>
  changeBitmap(holder, layerId, { kind: 'recolor', ...options }, (stack, _, image) =>
    pushRepaintVersion(stack, layerId, { image, kind: 'recolor', prompt: `换成${options.color}` }),
  );

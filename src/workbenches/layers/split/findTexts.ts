import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { runMediaJob } from '@/models/media/runMediaJob';
import type { OrderKind, OrderPayment } from '@/orders/records';
import { orderBook } from '@/orders/services';
import { startNodeWork } from '@/projects/nodeWork';
import { rectIoU } from '@/storage/media/pixels/geometry';
import type { LayerBox, LayerStack } from '../stack/records';
import { isBackgroundLayer, visibleLayers } from '../stack/stack';
import { type LayerRun, layerWork } from '../work/layerWork';
import { type DetectedElement, detectLayerElements } from './detectElements';
import { readBitmap } from './pictures';

const log = createLog('layerSplit');

const toRect = ([x1, y1, x2, y2]: LayerBox) => ({ x: x1, y: y1, width: x2 - x1, height: y2 - y1 });

/** Assigns each text to the layer that its box covers best. Several texts of one layer become lines. */
function matchTexts(stack: LayerStack, elements: readonly DetectedElement[]): Record<string, string> {
  const layers = visibleLayers(stack).filter(layer => !isBackgroundLayer(layer));
  const texts: Record<string, string> = {};
  for (const { text, bbox } of elements.toSorted((a, b) => a.bbox[1] - b.bbox[1])) {
    if (!text) continue;
    const covered = layers
      .map(({ id, x, y, w, h }) => ({ id, share: rectIoU(toRect(bbox), { x, y, width: w, height: h }) }))
      .sort((a, b) => b.share - a.share)[0];
    if (!covered || covered.share < 0.1) continue;
    const { id } = covered;
    texts[id] = texts[id] ? `${texts[id]}\n${text}` : text;
  }
  return texts;
}

const textsOrder: OrderKind<never, DetectedElement[]> = { name: 'layers.texts' };

/**
 * Has a model read the words in the layers, so that the user can change them. A failure is only logged, and a lost
 * answer isn't asked for: the next split reads anew.
 */
export function findLayerTexts({ id, nodeId, projectId, stack }: Omit<LayerRun, 'orders' | 'land'>): void {
  const part = 'texts';
  startNodeWork(layerWork, { nodeId, projectId, part }, async ({ land, signal }) => {
    try {
      const picture = await blobToDataUrl(await runMediaJob('picture', await readBitmap(stack.source.image)));
      await orderBook.during({ projectId, id: nodeId, part }, { signal }, async orders => {
        const send = ({ order }: OrderPayment) => detectLayerElements(picture, 16, order);
        const texts = matchTexts(stack, await orders.order(textsOrder, { wish: id, send }));
        if (Object.keys(texts).length > 0) await land({ step: 'texts', texts });
      });
    } catch (error) {
      log.warn('图层文字识别失败：', error);
    }
  });
}

import { createLog } from '@/common/log';
import { clampUnit } from '@/common/numbers';
import { runWorkerJob } from '@/common/workerJob';
import type { PixelSize } from '@/storage/media/naturalSize';
import { composeLayerCanvas } from '@/storage/media/output/composeLayerCanvas';
import { drawingOf, layerDrawOp, stackCanvasSize } from '../../stack/drawStack';
import { type Layer, type LayerStack, wholeFrame } from '../../stack/records';
import type { PsdDocument, PsdLayer } from './records';

const log = createLog('layerSplit');

const longestMs = 120_000;

interface ExportEntry extends Omit<PsdLayer, 'imageData'> {
  layer: Layer;
  /** Whether the layer is turned, and so has to be drawn into a picture of the full size. */
  fullFrame: boolean;
}

/** The layers for a layered file: hidden ones too, but none that have failed. */
export function layerExportEntries({ layers, source }: Pick<LayerStack, 'layers' | 'source'>): ExportEntry[] {
  const { width, height } = source;
  return layers
    .filter(({ failed, image }) => !failed && image)
    .map(layer => {
      const { x, y, w, h, name, opacity = 1, visible, rotation } = layer;
      const fullFrame = Boolean(rotation);
      const [left, top] = fullFrame ? [0, 0] : [Math.round(x * width), Math.round(y * height)];
      return {
        layer,
        name: name || '图层',
        left,
        top,
        right: fullFrame ? width : Math.max(left + 1, Math.round((x + w) * width)),
        bottom: fullFrame ? height : Math.max(top + 1, Math.round((y + h) * height)),
        opacity: clampUnit(opacity),
        hidden: !visible,
        fullFrame,
      };
    });
}

/** Draws an entry without its opacity, which the file keeps beside the pixels. */
function drawEntry({ layer, fullFrame, left, top, right, bottom }: ExportEntry, size: PixelSize) {
  const own = { width: right - left, height: bottom - top };
  const op = layerDrawOp({ ...layer, ...(!fullFrame && wholeFrame), opacity: 1 }, fullFrame ? size : own);
  return composeLayerCanvas(fullFrame ? size : own, [{ src: layer.image, op }], 'pixels');
}

async function buildDocument(stack: LayerStack): Promise<PsdDocument> {
  const size = stackCanvasSize(stack);
  const entries = layerExportEntries({ ...stack, source: { ...stack.source, ...size } });
  if (entries.length === 0) throw new Error('还没有可导出的图层');
  const children: PsdLayer[] = [];
  // Entries are drawn one after the other: each takes 33 MB at 4K, and its worker as much again.
  for (const entry of entries) {
    const { layer: _, fullFrame: _full, ...fields } = entry;
    children.push({ ...fields, imageData: await drawEntry(entry, size) });
  }
  return { ...size, children, imageData: await composeLayerCanvas(size, drawingOf(stack, size), 'pixels') };
}

const startWorker = () => new Worker(new URL('./psd.worker.ts', import.meta.url), { type: 'module' });

async function encode(psd: PsdDocument): Promise<ArrayBuffer> {
  const pixels = [psd, ...psd.children].map(({ imageData }) => imageData.data.buffer);
  return runWorkerJob<PsdDocument, ArrayBuffer>(startWorker, psd, { transfer: pixels, timeoutMs: longestMs });
}

/** Makes a Photoshop file that keeps each layer with its name, place, opacity and visibility. */
export async function exportStackToPsdBlob(stack: LayerStack): Promise<Blob> {
  const document = await buildDocument(stack);
  const bytes = await encode(document).catch(async error => {
    log.warn('PSD Worker 编码失败，退回主线程:', error);
    const { writePsd } = await import('ag-psd');
    // The document is built anew, since the first one's pixels were given to the worker.
    return writePsd(await buildDocument(stack));
  });
  return new Blob([bytes], { type: 'image/vnd.adobe.photoshop' });
}

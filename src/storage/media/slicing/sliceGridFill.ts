/*
 * Cuts a grid of cells out of a picture and saves each as an image of the project. A worker does
 * the cropping and the page the saving, in turns: the next batch is asked for once the last is
 * saved and reported. If the worker fails at any point, the main thread takes over the cells that
 * `delivered` doesn't hold yet.
 */
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage, failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { editorThumbnailSide, persistImage, type SavedImage, savedImage } from '../../assets/persistImage';
import { readAddressBlob } from '../assetBytes';
import { toDisplayMediaUrl } from '../displayUrl';
import { canvasSafeImageSource } from '../images';
import type { PixelRect } from '../output/imagePlan';
import {
  type CroppedCell,
  cropInBatches,
  type IndexedCell,
  type SliceWorkerMessage,
  type SliceWorkerRequest,
} from './cropCells';

const log = createLog('sliceGridFill');

export type SliceResult = { nodeId: string } & (SavedImage | { message: string });

export interface SliceGridRequest {
  src: string;
  cells: readonly { nodeId: string; rect: PixelRect }[];
  projectId: string;
  baseName: string;
  onBatch(results: SliceResult[]): void;
  workerIdleTimeoutMs?: number;
}

type Deliver = (batch: CroppedCell[]) => Promise<void>;

function startWorker(): Worker {
  try {
    return new Worker(new URL('./slice.worker.ts', import.meta.url), { type: 'module' });
  } catch (error) {
    throw failedAt('无法启动', error);
  }
}

/**
 * Resolves when all batches are delivered, and rejects on a crash, a silence or a picture that
 * can't be decoded.
 */
async function sliceInWorker(blob: Blob, cells: IndexedCell[], deliver: Deliver, idleMs: number) {
  const worker = startWorker();
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Each request gets one answer, so the handlers are simply replaced.
  const ask = (request: SliceWorkerRequest) =>
    new Promise<SliceWorkerMessage>((resolve, reject) => {
      // The time runs per answer and stops when one comes: neither a long grid nor slow saving
      // uses it up.
      timer = setTimeout(() => reject(new Error(`${idleMs}ms 无响应`)), idleMs);
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || '崩溃'));
      worker.onmessageerror = () => reject(new Error('消息无法反序列化'));
      worker.postMessage(request);
    }).finally(() => clearTimeout(timer));
  try {
    let answer = await ask({ blob, cells, thumbnailMax: editorThumbnailSide });
    while ('batch' in answer) {
      // The worker crops nothing more until it is asked, which keeps finished blobs from piling up
      // while this batch is saved.
      await deliver(answer.batch);
      answer = await ask({ next: true });
    }
    if ('fatal' in answer) throw new Error(`解码失败：${answer.fatal}`);
  } finally {
    worker.terminate();
  }
}

async function sliceOnMainThread(url: string, cells: IndexedCell[], deliver: Deliver) {
  const { source, release } = await canvasSafeImageSource(url);
  await cropInBatches(source, cells, editorThumbnailSide, deliver).finally(release);
}

/** Cuts cells out of a picture and saves each. Every cell is reported once, as a picture or with its failure. */
export async function sliceGridFill(request: SliceGridRequest): Promise<void> {
  const { cells, projectId, baseName, onBatch, workerIdleTimeoutMs = 60_000 } = request;
  const url = toDisplayMediaUrl(request.src);
  const delivered = new Set<number>();
  // The index is attached before filtering and so stays the place in `cells`: if 0 to 3 are
  // delivered, the next one is still 4.
  const missing = () =>
    cells.map((cell, index) => ({ ...cell, index })).filter(({ index }) => !delivered.has(index));

  async function save(cell: CroppedCell): Promise<SliceResult> {
    const nodeId = cells[cell.index]?.nodeId ?? '';
    // Marked before saving starts, so the fallback doesn't cut and save the cell a second time. A
    // cell that fails counts as delivered too, with its message.
    delivered.add(cell.index);
    if ('message' in cell) return { nodeId, message: `切片失败：${cell.message}` };
    try {
      const [path, thumbnail] = await Promise.all([
        persistImage(projectId, cell.image, baseName),
        blobToDataUrl(cell.thumbnail),
      ]);
      return { nodeId, thumbnail, ...(await savedImage(cell.image, path)) };
    } catch (error) {
      return { nodeId, message: `切片保存失败：${errorMessage(error)}` };
    }
  }
  // `save` turns its errors into results, so one failed cell doesn't hold back the rest of the
  // batch.
  const deliver: Deliver = async batch => onBatch(await Promise.all(batch.map(save)));

  try {
    await sliceInWorker(await readAddressBlob(url, 'image/png'), missing(), deliver, workerIdleTimeoutMs);
  } catch (failure) {
    log.warn('切片 Worker 未完成，剩余格子改在主线程编码:', failure);
    // `missing` is asked again here and once more in the catch, so cells already reported don't
    // get a second result.
    await sliceOnMainThread(url, missing(), deliver).catch(error =>
      onBatch(missing().map(({ nodeId }) => ({ nodeId, message: `原图加载失败：${errorMessage(error)}` }))),
    );
  }
}

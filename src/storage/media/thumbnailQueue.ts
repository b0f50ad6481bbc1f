import { TimeoutError } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { ThumbnailOutcome, ThumbnailReply, ThumbnailRequest } from './thumbnailMessages';

const log = createLog('thumbnail');
const patience = 30_000;

interface Job extends ThumbnailRequest {
  resolve(outcome: ThumbnailOutcome): void;
}

/**
 * Hands pictures to one worker that lives as long as the page. A worker that hangs is replaced; one that crashes or
 * can't start is given up for the page's life.
 */
export function createThumbnailQueue(startWorker: () => Worker) {
  /** In the order in which the worker takes them. */
  const jobs = new Map<number, Job>();
  let worker: Worker | undefined;
  let givenUp = false;
  let lastId = 0;
  let watchdog: ReturnType<typeof setTimeout> | undefined;

  function createThumbnailWorker() {
    const started = startWorker();
    started.onmessage = ({ data }: MessageEvent<ThumbnailReply>) => {
      const job = jobs.get(data.id);
      jobs.delete(data.id);
      job?.resolve(data);
      armThumbnailTimeout();
    };
    started.onerror = event => {
      log.warn('Worker 不可用，本会话回退主进程缩略图:', event.message || 'onerror');
      giveUp('worker-crashed');
    };
    return started;
  }

  function giveUp(error: string) {
    givenUp = true;
    worker?.terminate();
    worker = undefined;
    clearTimeout(watchdog);
    const abandoned = [...jobs.values()];
    jobs.clear();
    for (const job of abandoned) job.resolve({ error });
  }

  function armThumbnailTimeout() {
    clearTimeout(watchdog);
    const [oldest] = jobs.values();
    if (oldest) watchdog = setTimeout(() => replaceWorker(oldest), patience);
  }

  function replaceWorker(hung: Job) {
    log.warn(`单张缩略图超过 ${patience}ms，重建 Worker`);
    jobs.delete(hung.id);
    worker?.terminate();
    worker = undefined;
    hung.resolve({ error: 'timeout' });
    if (jobs.size === 0) return;
    try {
      worker = createThumbnailWorker();
    } catch {
      giveUp('worker-unavailable');
      return;
    }
    for (const job of jobs.values()) send(job);
    armThumbnailTimeout();
  }

  function send({ id, blob, maxSize }: Job) {
    worker?.postMessage({ id, blob, maxSize } satisfies ThumbnailRequest);
  }

  return {
    /**
     * A data URL, or null when another way must be taken. Fails with a `TimeoutError` for a picture on which the worker
     * hung: another way would hang the page.
     */
    async thumbnailViaWorker(blob: Blob, maxSize: number): Promise<string | null> {
      if (givenUp || typeof Worker === 'undefined' || typeof OffscreenCanvas === 'undefined') return null;
      try {
        worker ??= createThumbnailWorker();
      } catch (error) {
        log.warn('Worker 创建失败，本会话回退主进程缩略图:', errorMessage(error));
        givenUp = true;
        return null;
      }
      const outcome = await new Promise<ThumbnailOutcome>(resolve => {
        const job = { id: ++lastId, blob, maxSize, resolve };
        jobs.set(job.id, job);
        send(job);
        if (jobs.size === 1) armThumbnailTimeout();
      });
      if ('blob' in outcome) return blobToDataUrl(outcome.blob);
      if ('small' in outcome) return pictureDataUrl(blob);
      if (outcome.error === 'timeout') throw new TimeoutError('缩略图生成超时');
      return null;
    },
  };
}

/** A picture without an image type would not be shown. */
function pictureDataUrl(blob: Blob) {
  return blobToDataUrl(blob.type.startsWith('image/') ? blob : new Blob([blob], { type: 'image/png' }));
}

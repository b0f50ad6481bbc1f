import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { collectRemoteMedia } from '@/generation/results/nodeFiles';
import { arrivingMedia } from '@/storage/media/arrivingMedia';

const log = createLog('remoteMediaSync');

const firstDelayMs = 2000;
const scanMs = 15_000;

interface RemoteMediaSyncOptions {
  nodes(): readonly CanvasNode[];
  isReadonly(): boolean;
  /** True when every remote medium of the node was stored. */
  save(nodeId: string, data: CanvasNodeData): Promise<boolean>;
  retryDelays?: readonly number[];
}

/** Stores results that lie with their providers only, before their links expire. Answers how to stop. */
export function startRemoteMediaSync({
  nodes,
  isReadonly,
  save,
  retryDelays = [15_000, 60_000, 300_000, 900_000],
}: RemoteMediaSyncOptions): () => void {
  /** By address. A full disk may be free again after hours, and so may the cloud: none is given up. */
  const retries = new Map<string, { failures: number; nextAt: number }>();
  let isStopped = false;

  function noteFailure(url: string) {
    const failures = (retries.get(url)?.failures ?? 0) + 1;
    const delay = retryDelays[Math.min(failures, retryDelays.length) - 1] ?? scanMs;
    retries.set(url, { failures, nextAt: Date.now() + delay });
  }

  async function scan() {
    for (const { id, data } of nodes().filter(isContent)) {
      if (isStopped || isReadonly()) return;
      if (!data || data.status === 'loading' || data.remoteGenerating) continue;
      const urls = new Set(collectRemoteMedia(data).map(({ url }) => url));
      // A medium that is on its way already would be fetched twice.
      const due = [...urls].filter(
        url => !arrivingMedia.has(url) && (retries.get(url)?.nextAt ?? 0) <= Date.now(),
      );
      if (due.length === 0) continue;
      const isStored = await save(id, data).catch(() => false);
      for (const url of due) {
        if (isStored) retries.delete(url);
        else if (!isStopped) noteFailure(url);
      }
    }
  }

  async function run() {
    const startedAt = Date.now();
    await scan().catch(error => log.warn('扫描失败', error));
    // A medium that is still due is on no node any more, or can't be written: it waits for the usual scan.
    const waits = [...retries.values()].flatMap(({ nextAt }) =>
      nextAt > startedAt ? nextAt - Date.now() : [],
    );
    if (!isStopped) timer = setTimeout(run, Math.min(scanMs, ...waits));
  }

  let timer = setTimeout(run, firstDelayMs);
  return () => {
    isStopped = true;
    clearTimeout(timer);
  };
}

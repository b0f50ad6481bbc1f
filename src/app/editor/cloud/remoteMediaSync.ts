import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { arrivingMedia } from '@/generation/results/arrivingMedia';
import { collectRemoteMedia } from '@/generation/results/saveNodeMedia';
import { toast } from '@/kit/dialogs/toast';

const log = createLog('remoteMediaSync');

const firstDelayMs = 2000;
const scanMs = 15_000;

interface RemoteMediaSyncOptions {
  nodes(): readonly CanvasNode[] | Promise<readonly CanvasNode[]>;
  isReadonly(): boolean;
  /** True when every remote medium of the node was stored. */
  save(nodeId: string, data: CanvasNodeData): Promise<boolean>;
  retryDelays?: readonly number[];
  /** A full disk may be free again after hours; otherwise the last failure ends it, and the user is told. */
  isPersistent?: boolean;
}

/** Stores results that lie with their providers only, before their links expire. Answers how to stop. */
export function startRemoteMediaSync({
  nodes,
  isReadonly,
  save,
  retryDelays = [15_000, 60_000, 300_000, 900_000],
  isPersistent = false,
}: RemoteMediaSyncOptions): () => void {
  /** By address. One that was given up is never due again. */
  const retries = new Map<string, { failures: number; nextAt: number }>();
  let hasWarned = false;
  let isStopped = false;

  function noteFailure(nodeId: string, url: string) {
    const failures = (retries.get(url)?.failures ?? 0) + 1;
    const lastDelay = isPersistent ? retryDelays.at(-1) : undefined;
    const delay = retryDelays[failures - 1] ?? lastDelay ?? Number.POSITIVE_INFINITY;
    retries.set(url, { failures, nextAt: Date.now() + delay });
    if (Number.isFinite(delay)) return;
    log.warn('放弃', nodeId, url.split('?')[0], `${failures} 次失败`);
    if (!hasWarned)
      toast.warning('有生成结果未能同步到云端，链接过期后将无法查看；可右键节点「同步到云端」重试。');
    hasWarned = true;
  }

  async function scan() {
    for (const { id, data } of (await nodes()).filter(isContent)) {
      if (isStopped || isReadonly()) return;
      if (!data || data.status === 'loading' || data.remoteGenerating) continue;
      const urls = new Set(collectRemoteMedia(data).map(({ url }) => url));
      // One that is on its way already would be fetched twice.
      const due = [...urls].filter(
        url => !arrivingMedia.has(url) && (retries.get(url)?.nextAt ?? 0) <= Date.now(),
      );
      if (due.length === 0) continue;
      const isStored = await save(id, data).catch(() => false);
      for (const url of due) {
        if (isStored) retries.delete(url);
        else if (!isStopped) noteFailure(id, url);
      }
    }
  }

  async function run() {
    const startedAt = Date.now();
    await scan().catch(error => log.warn('扫描失败', error));
    // What was due and stayed so is on no node any more, or can't be written: it waits for the usual scan.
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

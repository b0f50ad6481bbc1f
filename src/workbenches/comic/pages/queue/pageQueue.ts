import { createStore, type StoreApi } from 'zustand/vanilla';
import { resetWithAccount } from '@/account/accountChange';
import { currentProject } from '@/projects/open/openProject';
import type { ComicPlace } from '../../records';

export interface PageQueueState {
  /** Pages that are being drawn. */
  inFlight: readonly string[];
  /** Pages that wait, in their order. */
  queued: readonly string[];
  /** Pages that join when the sheets of their cast are drawn. */
  awaitingSheets: readonly string[];
  /** The counts are those of a batch, which ends when no page waits or is being drawn. */
  done: number;
  failed: number;
  total: number;
}

interface Collaborators {
  /** Draws one page and answers whether it has its picture now. Never fails. */
  draw(pageId: string): Promise<boolean>;
  /** How many pages may be drawn at once. Read before each start. */
  concurrency(): number;
  onStart(): void;
  /** Both counts are 0 when all pages were taken out before one had begun. */
  onEnd(batch: Pick<PageQueueState, 'done' | 'failed'>): void;
}

export interface PageQueue {
  readonly state: StoreApi<PageQueueState>;
  enqueue(pageIds: readonly string[]): { added: number; skipped: number };
  /** Takes out a page that waits. A page that is being drawn can't be stopped. */
  cancelQueued(pageId: string): boolean;
  /** Takes out all pages that wait, and answers how many. */
  clearQueue(): number;
  isTracked(pageId: string): boolean;
}

const idle = { inFlight: [], queued: [], done: 0, failed: 0, total: 0 };

/** Draws the pages of one comic, a few at a time, in the order in which they were asked for. */
export function createPageQueue({ draw, concurrency, onStart, onEnd }: Collaborators): PageQueue {
  const state = createStore<PageQueueState>(() => ({ ...idle, awaitingSheets: [] }));
  const set = (change: (now: PageQueueState) => Partial<PageQueueState>) => state.setState(change);

  const isIdle = () => {
    const { inFlight, queued } = state.getState();
    return inFlight.length === 0 && queued.length === 0;
  };

  async function run(pageId: string) {
    const isDrawn = await draw(pageId).catch(() => false);
    set(({ inFlight, done, failed }) => ({
      inFlight: inFlight.filter(id => id !== pageId),
      ...(isDrawn ? { done: done + 1 } : { failed: failed + 1 }),
    }));
    startPages();
    endIfIdle();
  }

  function startPages() {
    const limit = Math.max(1, concurrency());
    for (;;) {
      const { inFlight, queued } = state.getState();
      const [next, ...waiting] = queued;
      if (next === undefined || inFlight.length >= limit) return;
      set(() => ({ inFlight: [...inFlight, next], queued: waiting }));
      void run(next);
    }
  }

  function endIfIdle() {
    if (!isIdle()) return;
    const { done, failed } = state.getState();
    state.setState(idle);
    onEnd({ done, failed });
  }

  function takeOut(isMeant: (pageId: string) => boolean): number {
    const { queued, total } = state.getState();
    const kept = queued.filter(id => !isMeant(id));
    const removed = queued.length - kept.length;
    if (removed === 0) return 0;
    set(() => ({ queued: kept, total: Math.max(0, total - removed) }));
    endIfIdle();
    return removed;
  }

  const isTracked = (pageId: string) => {
    const { inFlight, queued } = state.getState();
    return inFlight.includes(pageId) || queued.includes(pageId);
  };

  return {
    state,
    isTracked,
    enqueue(pageIds) {
      const fresh = [...new Set(pageIds)].filter(id => !isTracked(id));
      if (fresh.length > 0) {
        if (isIdle()) onStart();
        set(({ queued, total }) => ({ queued: [...queued, ...fresh], total: total + fresh.length }));
        startPages();
      }
      return { added: fresh.length, skipped: pageIds.length - fresh.length };
    },
    cancelQueued: pageId => takeOut(id => id === pageId) > 0,
    clearQueue: () => takeOut(() => true),
  };
}

/** Keeps one queue for each comic while the studio runs, so that a reopened workbench finds its batch at work. */
export function queueOfEachComic(create: (place: ComicPlace) => PageQueue) {
  const queues = new Map<string, PageQueue>();
  // Pages that wait were ordered by the previous account: the next one doesn't pay for them.
  resetWithAccount(() => {
    for (const queue of queues.values()) queue.clearQueue();
  });
  return (nodeId: string): PageQueue => {
    const projectId = currentProject()?.id ?? '';
    const key = `${projectId}/${nodeId}`;
    const queue = queues.get(key) ?? create({ projectId, nodeId });
    queues.set(key, queue);
    return queue;
  };
}

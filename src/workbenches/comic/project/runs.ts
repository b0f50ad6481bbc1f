import { createStore, useStore } from 'zustand';
import { resetWithAccount } from '@/account/accountChange';
import { fnv1a } from '@/common/fnv1a';
import { useOrderNote } from '@/orders/notes';
import type { OrderRun } from '@/orders/run';
import { orderBook } from '@/orders/services';
import {
  type NodeWorkKind,
  type NodeWorkTools,
  type RunningNodeWork,
  startNodeWork,
} from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import type { ComicPlace } from '../records';
import { activeScope } from './chapters';
import { currentComic } from './patch';

/** Work under way for a comic, whoever has started it. */
export interface ComicRun {
  startedAt: number;
  progress?: { done: number; total: number; label?: string };
  stop(): void;
  /** Settles when the run has ended, and never rejects. */
  ended: Promise<void>;
}

export interface ComicRunTools<Outcome> extends NodeWorkTools<Outcome> {
  /** The label says what is being done, where that changes. */
  showProgress(done: number, total: number, label?: string): void;
  /** Runs a body that orders and pays for this part. Let the body end only when the comic has the result. */
  pay<Result>(body: (orders: OrderRun) => Promise<Result>): Promise<Result>;
}

/**
 * All runs of this window, by project, node and part. They outlive the workbench, so that a reopened one finds them and
 * orders nothing twice.
 */
const runs = createStore<Readonly<Record<string, ComicRun>>>(() => ({}));

/** Counts the accounts that this window has had. */
let accounts = 0;
resetWithAccount(() => {
  accounts += 1;
});

/**
 * Remembers who asks now for something that is paid for later. The answered function tells whether that account is
 * still logged in.
 */
export function notePayer(): () => boolean {
  const account = accounts;
  return () => account === accounts;
}

/** The names of the parts that runs make. Each part has one run at a time. */
export const comicParts = {
  plan: (scope: string) => `plan:${scope}`,
  rewrite: (scope: string) => `rewrite:${scope}`,
  page: (pageId: string) => `page:${pageId}`,
  sheet: (assetId: string) => `sheet:${assetId}`,
  voice: (pageId: string) => `voice:${pageId}`,
  style: (assetId: string) => `style:${assetId}`,
  cover: 'cover',
  voices: 'voices',
  watermark: 'watermark',
  exports: 'exports',
  exportedPage: (pageId: string) => `export:${pageId}`,
};

// Copies of a project share their node ids.
const comicRunKey = (nodeId: string, part: string, projectId = currentProject()?.id ?? '') =>
  `${projectId}/${nodeId}/${part}`;

const change = (key: string, update: (run: ComicRun) => ComicRun) =>
  runs.setState(state => (state[key] ? { ...state, [key]: update(state[key]) } : state));

/** The run of this part, if there is one. */
export const findComicRun = (nodeId: string, part: string): ComicRun | undefined =>
  runs.getState()[comicRunKey(nodeId, part)];

/** As `findComicRun`, for a component: it is drawn anew when the run begins, gets on or ends. */
export const useComicRun = (nodeId: string, part: string): ComicRun | undefined =>
  useStore(runs, state => state[comicRunKey(nodeId, part)]);

/** Why nothing can be made for the pages that are shown: the plan that is on its way replaces them. */
export const whyPlanHolds = (nodeId: string): string | undefined =>
  findComicRun(nodeId, comicParts.plan(activeScope(currentComic(nodeId)))) && '方案生成中，完成后再生成';

/** A note when the orders of this part are held up; nothing while all goes well. */
export const useComicOrderNote = (nodeId: string, part: string): string | undefined =>
  useOrderNote({ projectId: currentProject()?.id ?? '', id: nodeId, part });

/**
 * Goes on with the parts that were under way when the studio's page was reloaded, and with those that the comic shows
 * half-done. Fetches what was ordered.
 */
export async function goOnWithComic(place: ComicPlace, halfDone: readonly string[]): Promise<void> {
  const { projectId, nodeId } = place;
  const isIdle = (part: string) => !runs.getState()[comicRunKey(nodeId, part, projectId)];
  const begunParts = () => orderBook.begunParts({ projectId, id: nodeId }).catch((): string[] => []);
  const idle = (await begunParts()).filter(isIdle);
  // Asked twice: a part that has just ended is in the first list only.
  const begun = idle.length > 0 ? (await begunParts()).filter(part => idle.includes(part)) : [];
  const parts = new Set([...begun, ...halfDone].filter(isIdle));
  if (parts.size === 0) return;
  const { goOn } = await import('../goOn');
  // The parts read the open comic, so another project must wait: its next opening looks again.
  if (leftOriginProject(projectId)) return;
  for (const part of parts) goOn(place, part);
}

/** A mark of a request. Equal requests have the same mark, by which the book of orders knows a repeated order. */
export const wishOf = (request: unknown): string => (fnv1a(JSON.stringify(request)) >>> 0).toString(36);

/** The parts whose order got no answer. It may have been charged, so only the user orders such a part again. */
export async function doubtfulParts({ projectId, nodeId }: ComicPlace): Promise<ReadonlySet<string>> {
  const open = await orderBook.openOrders({ projectId, id: nodeId });
  return new Set(open.filter(({ state }) => state === 'sent').map(({ place }) => place.part ?? ''));
}

/** Whether any part of this kind is being made: `useIsComicBusy(nodeId, 'sheet:')`. */
export const useIsComicBusy = (nodeId: string, partStart: string): boolean =>
  useStore(runs, state => {
    const start = comicRunKey(nodeId, partStart);
    return Object.keys(state).some(key => key.startsWith(start));
  });

/**
 * Starts work on one part of a comic, in the open project unless another is named. Answers nothing when that part has a
 * run already, which `findComicRun` gives to those who want to wait for it.
 */
export function startComicRun<Outcome>(
  kind: NodeWorkKind<Outcome>,
  place: { nodeId: string; part: string; projectId?: string },
  run: (tools: ComicRunTools<Outcome>) => Promise<unknown>,
  { isResumed = false } = {},
): ComicRun | undefined {
  const key = comicRunKey(place.nodeId, place.part, place.projectId);
  if (runs.getState()[key]) return undefined;
  const isSamePayer = notePayer();
  const work: RunningNodeWork = startNodeWork(kind, place, async tools => {
    const { projectId, nodeId: id, signal } = tools;
    let hasPaid = false;
    const pay: ComicRunTools<Outcome>['pay'] = body => {
      hasPaid = true;
      return orderBook.during({ projectId, id, part: place.part }, { signal, isResumed }, body);
    };
    const showProgress: ComicRunTools<Outcome>['showProgress'] = (done, total, label) =>
      change(key, now => ({ ...now, progress: { done, total, label } }));
    // Work that has waited for its project ends if another account has logged in, which would pay for it.
    async function whenPresent() {
      const data = await tools.whenPresent();
      if (!isSamePayer()) work.stop();
      signal.throwIfAborted();
      return data;
    }
    await run({ ...tools, whenPresent, showProgress, pay });
    // The comic has the result already, or its page is gone. An empty payment closes the part in the book of orders.
    if (isResumed && !hasPaid) await pay(async () => {});
  });
  const started: ComicRun = { startedAt: Date.now(), stop: work.stop, ended: work.ended };
  runs.setState(state => ({ ...state, [key]: started }));
  void work.ended.then(() => runs.setState(({ [key]: _ended, ...others }) => others, true));
  return started;
}

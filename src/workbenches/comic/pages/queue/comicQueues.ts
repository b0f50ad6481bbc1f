import { useStore } from 'zustand';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { startNodeWork } from '@/projects/nodeWork';
import { pagesInVoiceBatch } from '../../cast/voices/voiceBatch';
import { type ComicScope, scopeComic } from '../../project/chapters';
import { createComicLog } from '../../project/comicProject';
import { currentComic } from '../../project/patch';
import { comicParts, findComicRun } from '../../project/runs';
import type { ComicPlace } from '../../records';
import { pageWork } from '../pageWork';
import { comicImageConcurrency } from './concurrency';
import { drawPage } from './drawPage';
import { createPageQueue, type PageQueue, type PageQueueState, queueOfEachComic } from './pageQueue';
import { createBatchTelemetry } from './telemetry';

function createComicQueue(place: ComicPlace): PageQueue {
  const telemetry = createBatchTelemetry();

  /** Logs the end of a batch. The entry reaches the comic also when its project is closed by then. */
  function logEnd({ done, failed }: Pick<PageQueueState, 'done' | 'failed'>) {
    const text = `本轮生图结束：成功 ${done} 页，失败 ${failed} 页。`;
    const logs = [createComicLog(failed > 0 ? 'warn' : 'success', text)];
    startNodeWork(pageWork, { ...place, part: 'summary' }, ({ land }) => land({ pageId: '', logs }));
  }

  return createPageQueue({
    draw: pageId => drawPage(place, pageId, { onStart: modelId => telemetry.startPage(pageId, modelId) }),
    concurrency: comicImageConcurrency,
    onStart: telemetry.start,
    onEnd(batch) {
      telemetry.end(batch);
      if (batch.done + batch.failed > 0) logEnd(batch);
    },
  });
}

/** The queue of a comic in the open project. */
export const comicPageQueue = queueOfEachComic(createComicQueue);

/** Answers how many pages weren't being drawn already. A read-only project draws none, which the user then reads. */
export const drawPages = (nodeId: string, pageIds: readonly string[]): number =>
  isCanvasReadonly() ? 0 : comicPageQueue(nodeId).enqueue(pageIds).added;

/** Part of a comic's queue. Only plain values: a new object would draw the component at each change of the queue. */
export const usePageQueue = <Part extends string | number | boolean>(
  nodeId: string,
  select: (state: PageQueueState) => Part,
): Part => useStore(comicPageQueue(nodeId).state, select);

/**
 * The kind of work under way for pages of this chapter, or of the short story. Removing the pages would lose its
 * results.
 */
export function makingForPages(nodeId: string, scope: ComicScope): '生图' | '配音' | undefined {
  const { pages } = scopeComic(currentComic(nodeId), scope);
  const { isTracked } = comicPageQueue(nodeId);
  const has = (partOf: (pageId: string) => string) =>
    pages.some(({ id }) => findComicRun(nodeId, partOf(id)));
  if (has(comicParts.page) || pages.some(({ id }) => isTracked(id))) return '生图';
  const spoken = pagesInVoiceBatch(nodeId);
  return has(comicParts.voice) || pages.some(({ id }) => spoken.includes(id)) ? '配音' : undefined;
}

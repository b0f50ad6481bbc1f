import { startNodeWork } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { comicToast } from '../editor/projectEdits';
import { takesReferences } from '../pages/drawing/imageModel';
import { cardsForPage, mostReferences, namedCards } from '../pages/prompt/pageCast';
import { comicImageConcurrency } from '../pages/queue/concurrency';
import { createPageQueue, type PageQueue, queueOfEachComic } from '../pages/queue/pageQueue';
import { scopeComic, scopeOfPage } from '../project/chapters';
import { createComicLog } from '../project/comicProject';
import { currentComic } from '../project/patch';
import { comicParts, doubtfulParts, findComicRun } from '../project/runs';
import type { ComicAsset, ComicLogLevel, ComicPage, ComicPlace, ComicProject } from '../records';
import { drawSheet, lacksSheet, useSheetErrors } from './sheets/drawSheet';
import { isSheetOutdated } from './sheets/sheetSource';
import { sheetWork } from './sheets/sheetWork';

function log(place: ComicPlace, level: ComicLogLevel, text: string) {
  const logs = [createComicLog(level, text)];
  startNodeWork(sheetWork, { ...place, part: `log:${logs[0]?.id}` }, ({ land }) =>
    land({ assetId: '', logs }),
  );
}

function createSheetQueue(place: ComicPlace): PageQueue {
  return createPageQueue({
    draw: assetId => drawSheet(place, assetId, { onlyOpen: true, words: { failed: '设定图自动生成失败' } }),
    concurrency: comicImageConcurrency,
    onStart() {},
    onEnd: ({ done, failed }) =>
      log(place, 'success', `参考设定图自动生成结束：成功 ${done} / ${done + failed}。`),
  });
}

/** The sheets that are being drawn or wait. A second batch adds only those that the first one lacks. */
export const sheetQueue = queueOfEachComic(createSheetQueue);

/** Whether a sheet was never drawn, or is outdated. A blank picture is one that the user has removed. */
const isOpen = (asset: ComicAsset, comic: ComicProject) =>
  asset.id !== 'cover_asset' && (asset.image === undefined || isSheetOutdated(asset, comic));

/** The open sheets that these pages would be drawn after. Where a page names people, nobody else is drawn for it. */
export function openSheetsOf(pages: readonly ComicPage[], comic: ComicProject): ComicAsset[] {
  if (!takesReferences(comic)) return [];
  const cards = pages.flatMap(page => {
    const view = scopeComic(comic, scopeOfPage(page));
    const named = namedCards(page, view);
    const isAbsent = (card: ComicAsset) => card.type === 'character' && !named.includes(card);
    const isPeopled = named.some(({ type }) => type === 'character');
    return cardsForPage(page, view)
      .filter(card => !(isPeopled && isAbsent(card)) && (!lacksSheet(card) || isOpen(card, comic)))
      .slice(0, mostReferences);
  });
  return [...new Set(cards)].filter(asset => isOpen(asset, comic));
}

/**
 * Draws these sheets. Answers when each has its picture or has failed, which the comic's log tells. The drawing goes on
 * when the workbench closes.
 */
export async function drawSheets(nodeId: string, sheets: readonly ComicAsset[]): Promise<void> {
  const place = { projectId: currentProject()?.id ?? '', nodeId };
  const doubtful = await doubtfulParts(place);
  if (leftOriginProject(place.projectId)) return;
  const free = sheets.filter(({ id }) => !doubtful.has(comicParts.sheet(id)));
  const lost = sheets.length - free.length;
  if (lost > 0) comicToast(`${lost} 张设定图没有收到结果，可能已扣费，请单独重试`);
  const queue = sheetQueue(nodeId);
  const ids = free.map(({ id }) => id);
  const { added } = queue.enqueue(ids);
  if (added > 0) log(place, 'info', `参考设定图自动生成开始：共 ${added} 项（角色/场景/道具）。`);
  const areDone = () => !ids.some(queue.isTracked);
  if (areDone()) return;
  await new Promise<void>(resolve => {
    const stop = queue.state.subscribe(() => {
      if (!areDone()) return;
      stop();
      resolve();
    });
  });
}

/** How many sheets are being drawn or wait. A page that is drawn now would do without them. */
export function countSheetsUnderWay(nodeId: string): number {
  const { isTracked } = sheetQueue(nodeId);
  return currentComic(nodeId).assets.filter(
    asset =>
      isTracked(asset.id) ||
      ((lacksSheet(asset) || asset.task) && findComicRun(nodeId, comicParts.sheet(asset.id))),
  ).length;
}

/** Draws the picture of an asset that the user has just added without one. */
export async function drawAddedAsset(nodeId: string, { id, name }: { id: string; name: string }) {
  comicToast(`素材「${name}」已保存，正在生成缩略图…`);
  const projectId = currentProject()?.id ?? '';
  await drawSheet({ nodeId, projectId }, id, {
    onlyOpen: true,
    words: { done: '设定缩略图已生成。', failed: '设定缩略图生成失败' },
  });
  const hasFailed = useSheetErrors.getState()[id] !== undefined;
  if (hasFailed && !leftOriginProject(projectId)) {
    comicToast(`「${name}」的设定图生成失败，可在「角色设定」中重新生成`);
  }
}

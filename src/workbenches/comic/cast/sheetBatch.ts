import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { startNodeWork } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { comicToast } from '../editor/projectEdits';
import { comicImageConcurrency } from '../pages/queue/concurrency';
import { createPageQueue, type PageQueue, queueOfEachComic } from '../pages/queue/pageQueue';
import { createComicLog } from '../project/comicProject';
import { currentComic } from '../project/patch';
import { comicParts, doubtfulParts, findComicRun } from '../project/runs';
import type { ComicAsset, ComicAssetType, ComicLogLevel, ComicPlace } from '../records';
import { drawSheet, lacksSheet, useSheetErrors } from './sheets/drawSheet';
import { sheetWork } from './sheets/sheetWork';

function log(place: ComicPlace, level: ComicLogLevel, text: string) {
  const logs = [createComicLog(level, text)];
  startNodeWork(sheetWork, { ...place, part: `log:${logs[0]?.id}` }, ({ land }) =>
    land({ assetId: '', logs }),
  );
}

function createSheetQueue(place: ComicPlace): PageQueue {
  return createPageQueue({
    draw: assetId =>
      drawSheet(place, assetId, { onlyMissing: true, words: { failed: '设定图自动生成失败' } }),
    concurrency: comicImageConcurrency,
    onStart() {},
    onEnd: ({ done, failed }) =>
      log(place, 'success', `参考设定图自动生成结束：成功 ${done} / ${done + failed}。`),
  });
}

/** A second batch only adds what the first one hasn't got. */
export const sheetQueue = queueOfEachComic(createSheetQueue);

/** Comics that were planned here. What somebody else's comic lacks is ordered by hand only. */
const plannedHere = new Set<string>();
const keyOf = ({ projectId, nodeId }: ComicPlace) => `${projectId}/${nodeId}`;
export const notePlannedHere = (place: ComicPlace) => void plannedHere.add(keyOf(place));

/** The user removed the picture of an asset that has a blank one. */
const wasNeverDrawn = ({ image }: ComicAsset) => image === undefined;

/**
 * Draws the reference sheets that are missing. Answers when each has its picture or has failed, which the comic's log
 * tells. It goes on when the workbench closes.
 */
export async function startSheetBatch(
  nodeId: string,
  types: readonly ComicAssetType[],
  onProgress: (done: number, total: number) => void = () => {},
): Promise<void> {
  if (peekCanvasReadonly()) return;
  const place = { projectId: currentProject()?.id ?? '', nodeId };
  const doubtful = await doubtfulParts(place);
  if (leftOriginProject(place.projectId)) return;
  const missing = currentComic(nodeId).assets.filter(asset => {
    const part = comicParts.sheet(asset.id);
    const isFree = !doubtful.has(part) && !findComicRun(nodeId, part);
    return types.includes(asset.type) && wasNeverDrawn(asset) && isFree;
  });
  onProgress(0, missing.length);
  if (missing.length === 0) return;
  const queue = sheetQueue(nodeId);
  const ids = missing.map(({ id }) => id);
  const { added } = queue.enqueue(ids);
  if (added > 0) log(place, 'info', `参考设定图自动生成开始：共 ${added} 项（角色/场景/道具）。`);

  await new Promise<void>(resolve => {
    let reported = 0;
    const report = () => {
      const done = ids.filter(id => !queue.isTracked(id)).length;
      if (done > reported) onProgress(done, ids.length);
      reported = done;
      if (done < ids.length) return;
      stop();
      resolve();
    };
    const stop = queue.state.subscribe(report);
    report();
  });
}

/** The user looks at the cast of a comic: what its plan has named and not drawn yet follows. */
export async function drawRestOfPlan(nodeId: string): Promise<void> {
  const projectId = currentProject()?.id ?? '';
  if (plannedHere.has(keyOf({ projectId, nodeId })))
    await startSheetBatch(nodeId, ['character', 'scene', 'prop']);
}

/** How many sheets are being drawn, or wait for it: a page that is drawn now would do without them. */
export function countSheetsUnderWay(nodeId: string): number {
  const { isTracked } = sheetQueue(nodeId);
  return currentComic(nodeId).assets.filter(
    asset =>
      (lacksSheet(asset) || asset.task) &&
      (isTracked(asset.id) || findComicRun(nodeId, comicParts.sheet(asset.id))),
  ).length;
}

/** The picture of an asset that the user has just added without one. */
export async function drawAddedAsset(nodeId: string, { id, name }: { id: string; name: string }) {
  comicToast(`素材「${name}」已保存，正在生成缩略图…`);
  const projectId = currentProject()?.id ?? '';
  await drawSheet({ nodeId, projectId }, id, {
    onlyMissing: true,
    words: { done: '设定缩略图已生成。', failed: '设定缩略图生成失败' },
  });
  const hasFailed = useSheetErrors.getState()[id] !== undefined;
  if (hasFailed && !leftOriginProject(projectId)) {
    comicToast(`「${name}」缩略图生成失败，可在图片生成器里手动重生`);
  }
}

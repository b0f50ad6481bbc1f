import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { startNodeWork } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { comicToast } from '../editor/projectEdits';
import { comicImageConcurrency } from '../pages/queue/concurrency';
import { createPageQueue, type PageQueue, queueOfEachComic } from '../pages/queue/pageQueue';
import { createComicLog } from '../project/comicProject';
import { currentComic } from '../project/patch';
import { comicParts, findComicRun } from '../project/runs';
import type { ComicAssetType, ComicLogLevel, ComicPlace } from '../records';
import { drawSheet, isLostSheet, lacksSheet, useSheetErrors } from './sheets/drawSheet';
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

const allTypes: readonly ComicAssetType[] = ['character', 'scene', 'prop'];

/**
 * Draws the reference sheets that are missing. Answers when each has its picture or has failed, which the comic's log
 * tells. It goes on when the workbench closes.
 */
export async function startSheetBatch(
  nodeId: string,
  types: readonly ComicAssetType[] = allTypes,
  onProgress: (done: number, total: number) => void = () => {},
): Promise<void> {
  if (peekCanvasReadonly()) return;
  const missing = currentComic(nodeId).assets.filter(
    asset =>
      types.includes(asset.type) &&
      lacksSheet(asset) &&
      !isLostSheet(asset.id) &&
      !findComicRun(nodeId, comicParts.sheet(asset.id)),
  );
  onProgress(0, missing.length);
  if (missing.length === 0) return;
  const queue = sheetQueue(nodeId);
  const ids = missing.map(({ id }) => id);
  const { added } = queue.enqueue(ids);
  if (added > 0) {
    log(
      { projectId: currentProject()?.id ?? '', nodeId },
      'info',
      `参考设定图自动生成开始：共 ${added} 项（角色/场景/道具）。`,
    );
  }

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

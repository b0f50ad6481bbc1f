import { openDocument } from '@/canvas/model/openDocument';
import { errorMessage } from '@/common/errors';
import {
  collectPicture,
  isPictureTask,
  type PictureOrder,
  type PictureTask,
} from '@/generation/panels/drawPicture';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { unmarkOutcome } from '@/models/transport/deliveryOutcome';
import { leftOriginProject } from '@/projects/open/openProject';
import { scopeComic, scopeOfPage } from '../../project/chapters';
import { createComicLog, findPage, readComic } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { currentComic } from '../../project/patch';
import { comicParts, startComicRun } from '../../project/runs';
import type { ComicLogLevel, ComicPage, ComicPlace, ComicProject } from '../../records';
import { comicPromptSet } from '../../story/promptSet';
import { comicImageModel } from '../drawing/imageModel';
import { generatePageImage, type PageImageResult } from '../drawing/pageImage';
import { type PageOutcome, pageWork } from '../pageWork';
import { composePageImagePrompt } from '../prompt/pagePrompt';

const promptOf = (page: ComicPage, comic: ComicProject) =>
  composePageImagePrompt(page, scopeComic(comic, scopeOfPage(page)), comicPromptSet(comic));

/** What was ordered for the page before comes first: it is paid for. */
async function pictureOf(
  page: ComicPage,
  comic: ComicProject,
  options: Pick<PictureOrder, 'onTask' | 'place'>,
): Promise<PageImageResult> {
  const { task } = page;
  if (isPictureTask(task) && !isOfOtherAccount(task)) {
    return {
      image: await collectPicture(task, { ...options, resultId: page.id }),
      referenceCount: 0,
      downgraded: false,
    };
  }
  return generatePageImage(page, scopeComic(comic, scopeOfPage(page)), comicPromptSet(comic), options);
}

/** The comic as it is now, as far as that can be seen. */
const latestComic = ({ projectId, nodeId }: ComicPlace, earlier: ComicProject): ComicProject =>
  !leftOriginProject(projectId) && openDocument.node(nodeId) ? currentComic(nodeId) : earlier;

type Land = (outcome: Omit<PageOutcome, 'pageId'>) => Promise<void>;

async function drawTo(land: Land, place: ComicPlace, page: ComicPage, comic: ComicProject): Promise<boolean> {
  const { pageNo } = page;
  const log = (level: ComicLogLevel, message: string) =>
    createComicLog(level, `第 ${pageNo} 页${message}`, pageNo);
  let isOrdered = isPictureTask(page.task);
  function onTask(task: PictureTask) {
    isOrdered = true;
    void land({ task });
  }
  try {
    await land({ status: 'generating', logs: [log('info', '开始生成。')] });
    const { image, downgraded } = await pictureOf(page, comic, { place, onTask });
    const latest = latestComic(place, comic);
    const now = findPage(latest, page.id);
    if (!now) throw new Error('页面已删除，生成结果未写回项目');
    await land({
      status: 'done',
      image,
      task: null,
      // Each is as long as a page of text.
      promptSnapshot: now.image && now.image !== image ? promptOf(now, latest) : undefined,
      logs: [
        ...(downgraded ? [log('warn', '：接口拒绝参考图，已降级为纯文本强约束重试。')] : []),
        log('success', '生成完成。'),
      ],
    });
    return true;
  } catch (failure) {
    const hasFailed = hasTaskFailed(failure);
    // What is known can be asked for again: the user needn't wonder whether it was paid for.
    if (isOrdered && !hasFailed) unmarkOutcome(failure);
    await land({
      status: 'error',
      error: errorMessage(failure),
      // The upstream's own word: there is nothing left to ask for.
      ...(hasFailed && { task: null }),
      logs: [log('error', `生成失败：${maskErrorText(failure) || '未知错误'}`)],
    });
    return false;
  }
}

/**
 * Draws one page and answers whether it has its picture now. While its project is closed or read-only nothing begins;
 * what has begun goes on.
 */
export async function drawPage(
  place: ComicPlace,
  pageId: string,
  onStart: (modelId: string) => (isDrawn: boolean) => void,
): Promise<boolean> {
  let isDrawn = false;
  const part = comicParts.page(pageId);
  const run = startComicRun(pageWork, { ...place, part }, async ({ land, whenPresent }) => {
    const comic = readComic(await whenPresent());
    const page = findPage(comic, pageId);
    if (!page) return;
    const end = onStart(comicImageModel(comic));
    isDrawn = await drawTo(outcome => land({ ...outcome, pageId }), place, page, comic);
    end(isDrawn);
  });
  await run?.ended;
  return isDrawn;
}

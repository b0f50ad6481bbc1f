import { openDocument } from '@/canvas/model/openDocument';
import { errorMessage } from '@/common/errors';
import { pictureOrder, sendPicture } from '@/generation/panels/drawPicture';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { NotOrderedHereError, type OrderRun } from '@/orders/run';
import { leftOriginProject } from '@/projects/open/openProject';
import { scopeComic, scopeOfPage } from '../../project/chapters';
import { createComicLog, findPage, readComic } from '../../project/comicProject';
import { pageInputsOf, pageJudge } from '../../project/madeFrom';
import { maskErrorText } from '../../project/maskErrorText';
import { currentComic } from '../../project/patch';
import { type ComicRunTools, comicParts, startComicRun, wishOf } from '../../project/runs';
import type { ComicLogLevel, ComicPage, ComicPlace, ComicProject } from '../../records';
import { comicPromptSet } from '../../story/promptSet';
import { comicImageModel } from '../drawing/imageModel';
import { knownTask } from '../drawing/knownTask';
import { generatePageImage, pageOrderOf } from '../drawing/pageImage';
import { type PageOutcome, pageWork } from '../pageWork';
import { composePageImagePrompt } from '../prompt/pagePrompt';

/** The whole prompt that a page is drawn from. */
export const pagePromptOf = (page: ComicPage, comic: ComicProject): string =>
  composePageImagePrompt(page, scopeComic(comic, scopeOfPage(page)), comicPromptSet(comic));

/** The comic as it is now; the earlier one while its project is closed. */
const latestComic = ({ projectId, nodeId }: ComicPlace, earlier: ComicProject): ComicProject =>
  !leftOriginProject(projectId) && openDocument.node(nodeId) ? currentComic(nodeId) : earlier;

async function drawTo(
  { land, pay, ...place }: ComicRunTools<PageOutcome>,
  page: ComicPage,
  comic: ComicProject,
  isResumed: boolean,
): Promise<boolean> {
  const { id: pageId, pageNo, task } = page;
  const view = scopeComic(comic, scopeOfPage(page));
  const request = pageOrderOf(page, view, comicPromptSet(comic));
  const inputs = pageInputsOf(page, view, request.references);
  const awaited = isResumed || (task?.madeFrom && pageJudge(comic)(task.madeFrom, page)) ? task : undefined;
  const madeFrom = awaited?.madeFrom ?? inputs;
  const tell = (outcome: Omit<PageOutcome, 'pageId'>) => land({ ...outcome, pageId });
  const log = (level: ComicLogLevel, message: string) =>
    createComicLog(level, `第 ${pageNo} 页${message}`, pageNo);

  function pictureOf(orders: OrderRun): Promise<string> {
    if (isResumed) return orders.collect(pictureOrder, knownTask(awaited));
    return orders.order(pictureOrder, {
      wish: wishOf(request),
      known: knownTask(awaited, comic),
      async send(payment) {
        if (awaited) await tell({ status: 'generating', madeFrom: inputs });
        const accepted: typeof payment.accepted = async ordered => {
          await payment.accepted(ordered);
          await tell({ task: ordered });
        };
        return generatePageImage(request, order => sendPicture({ ...payment, accepted }, order), {
          onDowngrade: () =>
            void tell({ logs: [log('warn', '：接口拒绝参考图，已降级为纯文本强约束重试。')] }),
        });
      },
    });
  }

  try {
    if (!isResumed) await tell({ status: 'generating', madeFrom, logs: [log('info', '开始生成。')] });
    // A newer order may have been on its way: only the noted one is asked for.
    else if (awaited) await tell({ status: 'generating', madeFrom });
    await pay(async orders => {
      const image = await pictureOf(orders);
      const latest = latestComic(place, comic);
      const now = findPage(latest, pageId);
      if (!now) throw new Error('页面已删除，生成结果未写回项目');
      await tell({
        status: 'done',
        image,
        madeFrom,
        task: null,
        // A snapshot is kept only with a replaced picture: each is as long as a page of text.
        promptSnapshot: now.image && now.image !== image ? pagePromptOf(now, latest) : undefined,
        logs: [log('success', '生成完成。')],
      });
    });
    return true;
  } catch (failure) {
    if (failure instanceof NotOrderedHereError) await tell({ status: 'aborted' });
    else {
      await tell({
        status: 'error',
        error: errorMessage(failure),
        // The upstream itself says that the task has failed: there is no picture left to ask for.
        ...(hasTaskFailed(failure) && { task: null }),
        logs: [log('error', `生成失败：${maskErrorText(failure) || '未知错误'}`)],
      });
    }
    return false;
  }
}

interface Options {
  /** Orders nothing new: only fetches what was ordered before the studio's page was reloaded. */
  isResumed?: boolean;
  /**
   * Called with the model when drawing begins. The function that it answers is told whether the page has its picture.
   */
  onStart?(modelId: string): (isDrawn: boolean) => void;
}

/**
 * Draws one page and answers whether it has its picture now. While its project is closed or read-only nothing begins;
 * what has begun goes on.
 */
export async function drawPage(
  place: ComicPlace,
  pageId: string,
  { isResumed = false, onStart }: Options = {},
): Promise<boolean> {
  let isDrawn = false;
  const part = comicParts.page(pageId);
  const run = startComicRun<PageOutcome>(
    pageWork,
    { ...place, part },
    async tools => {
      const comic = readComic(await tools.whenPresent());
      const page = findPage(comic, pageId);
      if (!page) return;
      const end = onStart?.(comicImageModel(comic));
      isDrawn = await drawTo(tools, page, comic, isResumed);
      end?.(isDrawn);
    },
    { isResumed },
  );
  await run?.ended;
  return isDrawn;
}

import { openDocument } from '@/canvas/model/openDocument';
import { errorMessage } from '@/common/errors';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { leftOriginProject } from '@/projects/open/openProject';
import { scopeComic, scopeOfPage } from '../../project/chapters';
import { createComicLog, readComic } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { currentComic } from '../../project/patch';
import { comicParts, startComicRun } from '../../project/runs';
import type { ComicLogEntry, ComicLogLevel, ComicPage, ComicProject } from '../../records';
import { comicPromptSet } from '../../story/promptSet';
import { collectPicture, isPictureTask, type PictureTask } from '../drawing/drawPicture';
import { comicImageModel } from '../drawing/imageModel';
import { generatePageImage, type PageImageResult } from '../drawing/pageImage';
import { pageWork } from '../pageWork';
import { composePageImagePrompt } from '../prompt/pagePrompt';

export interface ComicPlace {
  projectId: string;
  nodeId: string;
}

const findPage = ({ pages }: ComicProject, pageId: string) => pages.find(({ id }) => id === pageId);

const promptOf = (page: ComicPage, comic: ComicProject) =>
  composePageImagePrompt(page, scopeComic(comic, scopeOfPage(page)), comicPromptSet(comic));

/** What was ordered for the page before comes first: it is paid for. */
async function pictureOf(
  page: ComicPage,
  comic: ComicProject,
  onTask: (task: PictureTask) => void,
): Promise<PageImageResult> {
  const { task } = page;
  if (isPictureTask(task) && !isOfOtherAccount(task)) {
    return { image: await collectPicture(task, page.id), referenceCount: 0, downgraded: false };
  }
  return generatePageImage(page, scopeComic(comic, scopeOfPage(page)), comicPromptSet(comic), { onTask });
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
  const run = startComicRun(
    pageWork,
    { ...place, part: comicParts.page(pageId) },
    async ({ land, whenPresent }) => {
      const comic = readComic(await whenPresent());
      const page = findPage(comic, pageId);
      if (!page) return;
      const { pageNo } = page;
      const log = (level: ComicLogLevel, message: string): ComicLogEntry =>
        createComicLog(level, message, pageNo);
      const end = onStart(comicImageModel(comic));
      /** The comic as it is now, as far as that can be seen. */
      const latest = () =>
        !leftOriginProject(place.projectId) && openDocument.node(place.nodeId)
          ? currentComic(place.nodeId)
          : comic;

      try {
        await land({ pageId, status: 'generating', logs: [log('info', `第 ${pageNo} 页开始生成。`)] });
        const { image, downgraded } = await pictureOf(page, comic, task => void land({ pageId, task }));
        const now = findPage(latest(), pageId);
        if (!now) throw new Error('页面已删除，生成结果未写回项目');
        await land({
          pageId,
          status: 'done',
          image,
          task: null,
          // Each is as long as a page of text.
          promptSnapshot: now.image && now.image !== image ? promptOf(now, latest()) : undefined,
          logs: [
            ...(downgraded
              ? [log('warn', `第 ${pageNo} 页：接口拒绝参考图，已降级为纯文本强约束重试。`)]
              : []),
            log('success', `第 ${pageNo} 页生成完成。`),
          ],
        });
        isDrawn = true;
      } catch (failure) {
        await land({
          pageId,
          status: 'error',
          error: errorMessage(failure),
          // The upstream's own word: there is nothing left to ask for.
          ...(hasTaskFailed(failure) && { task: null }),
          logs: [log('error', `第 ${pageNo} 页生成失败：${maskErrorText(failure) || '未知错误'}`)],
        });
      }
      end(isDrawn);
    },
  );
  await run?.ended;
  return isDrawn;
}

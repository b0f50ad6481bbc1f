/*
 * Removes watermarks page by page through the desktop host. `removeWatermarks` picks the pages
 * with `candidatesOf`, sends them one at a time through `clean`, and lands each result with its
 * log entry before going on. The landing is merged by `watermarkWork`, which decides whether the
 * page still takes the picture. Failures of a page are counted and passed over, while a
 * `NothingWorks` error stops the loop.
 */
import { noWatermarkTool } from '@/common/bridge/comicApi';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { comicToast } from '../../editor/projectEdits';
import { pagePromptOf } from '../../pages/queue/drawPage';
import { selectedPages } from '../../pages/selection';
import { activeScope, scopeComic } from '../../project/chapters';
import { createComicLog, inPageOrder } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { currentComic } from '../../project/patch';
import { comicParts, startComicRun } from '../../project/runs';
import { newVersion } from '../../project/versions';
import type { ComicPage, ComicProject } from '../../records';
import { type CleanedOutcome, watermarkWork } from './watermarkWork';

/** A failure that ends the whole run, since every later page would fail alike. */
class NothingWorks extends Error {}

/** The pages on screen that have a picture; only the ticked ones, if any are ticked. */
function candidatesOf(comic: ComicProject): ComicPage[] {
  // An image address of nothing but spaces counts as no picture.
  const drawn = inPageOrder(scopeComic(comic, activeScope(comic)).pages).filter(({ image }) => image?.trim());
  const ticks = selectedPages();
  const ticked = drawn.filter(({ id }) => ticks.has(id));
  // Ticks count only if they hit a drawn page in the current scope. If they hit none, all drawn
  // pages of that scope are taken, just as without ticks.
  return ticked.length > 0 ? ticked : drawn;
}

/** The page without its watermark; nothing when it has none. */
async function clean(page: ComicPage, comic: ComicProject): Promise<CleanedOutcome['page'] | undefined> {
  const { id, pageNo, image = '', status } = page;
  const picture = await readAddressBlob(toDisplayMediaUrl(image), 'image/png');
  const answer = await platformHost.process.comicRemoveWatermarks({
    pages: [{ id, pageNo, image, status, imageData: await picture.arrayBuffer() }],
  });
  // `error` speaks for the whole call and ends the run, whereas `errors` below holds the failure
  // of this page. The order matters, as the first must not be counted as a mere page failure.
  if (answer.error) throw new NothingWorks(answer.error);
  const [failure] = answer.errors;
  if (failure) throw new Error(failure.error);
  // A skipped page has no watermark that was found. The `undefined` leads the caller to land a
  // warning without a page, so the picture stays.
  if (answer.skipped.length > 0) return undefined;
  const [cleaned] = answer.pages;
  if (!cleaned) throw new Error('未返回处理结果');
  // The former picture is kept as a history version, with its prompt and `madeFrom`. Its `image`
  // also serves the merge as the mark of which picture was cleaned.
  return {
    id,
    image: cleaned.image,
    replaced: newVersion('去水印', {
      image,
      promptSnapshot: pagePromptOf(page, comic),
      madeFrom: page.madeFrom,
    }),
  };
}

/** Removes the watermarks of one page after the other. The earlier pictures stay in the pages' history. */
export function removeWatermarks(nodeId: string): void {
  // The pages are fixed at the click. Ticks or pictures that change during the run don't alter
  // this list.
  const candidates = candidatesOf(currentComic(nodeId));
  if (candidates.length === 0) {
    comicToast('没有可去水印的成图页');
    return;
  }
  startComicRun(watermarkWork, { nodeId, part: comicParts.watermark }, async ({ land, showProgress }) => {
    const count = { done: 0, skipped: 0, failed: 0 };
    const tell = (...entry: Parameters<typeof createComicLog>) => land({ logs: [createComicLog(...entry)] });
    showProgress(0, candidates.length);
    await tell('info', `去水印开始：共 ${candidates.length} 页。`);
    let fatal = '';
    for (const [index, page] of candidates.entries()) {
      const { pageNo } = page;
      try {
        // The comic is read anew for every page, because the prompt put into the history is built
        // from it and it may change during a long run.
        const cleaned = await clean(page, currentComic(nodeId));
        count[cleaned ? 'done' : 'skipped'] += 1;
        const log = cleaned
          ? createComicLog('success', `第 ${pageNo} 页去水印完成。`, pageNo)
          : createComicLog('warn', `第 ${pageNo} 页未检测到水印，已跳过（图保持原样）。`, pageNo);
        // Landing inside the loop keeps the pages cleaned so far if a later one fails.
        await land({ page: cleaned, logs: [log] });
      } catch (error) {
        const why = maskErrorText(error);
        if (error instanceof NothingWorks) {
          fatal = why;
          await tell('error', `去水印失败：${why}`);
          // Leaves the loop before the progress is raised: if the third of 10 pages ends the run,
          // it stays at 2/10 and the other seven aren't tried.
          break;
        }
        count.failed += 1;
        await tell('error', `第 ${pageNo} 页去水印失败：${why}`, pageNo);
      }
      showProgress(index + 1, candidates.length);
    }
    const { done, skipped, failed } = count;
    const summary = `去水印结束：成功 ${done} 页，跳过 ${skipped} 页，失败 ${failed} 页。`;
    await tell(failed > 0 ? 'warn' : 'success', summary);
    // The reason for the stop is shown instead of the tally, which is already in the log by now.
    if (fatal) return toast.error(fatal);
    // Zero counts of skipped and failed pages become `false` and are filtered out. With 5 done, 1
    // skipped and none failed, the message has two parts.
    const parts = [
      `成功 ${done} 页`,
      skipped > 0 && `跳过 ${skipped} 页（未检测到水印）`,
      failed > 0 && `失败 ${failed} 页`,
    ];
    comicToast(`去水印完成：${parts.filter(Boolean).join('，')}`);
  });
}

/**
 * Whether this machine can remove watermarks. The browser edition can't know, and its button leads to the desktop
 * edition.
 */
export async function hasWatermarkTool(): Promise<boolean> {
  if (platformHost.kind === 'web') return true;
  // Calling with no pages asks for the tool without giving it work. Only the one known error means
  // that it is missing; any other error still counts as there.
  const { error } = await platformHost.process.comicRemoveWatermarks({ pages: [] });
  return error !== noWatermarkTool;
}

/*
 * Runs the exports of a comic: the whole project, page pictures, one page's picture, and the
 * voice-overs as text or audio. The public functions hand their work to `startExport`, which
 * passes it a renumbered copy of the comic and turns the returned `Ending` into a log entry and a
 * message. Where the desktop host lacks a function, an export either tells the user so or falls
 * back to plain downloads. Answers of the host go through `endingOf`, whose thrown errors end in
 * the catch of `startExport`.
 */
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { HostResult } from '@/common/results';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { downloadMediaFile } from '@/storage/media/download/downloadMedia';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { comicToast } from '../editor/projectEdits';
import { createComicLog } from '../project/comicProject';
import { currentComic } from '../project/patch';
import { comicParts, startComicRun } from '../project/runs';
import type { ComicPage, ComicProject } from '../records';
import { exportedComic, pageFileName } from './exportedComic';
import { exportWork } from './exportWork';
import { buildVoiceoverText } from './voiceoverText';

/** How an export has ended: the user's message, and the entry for the log. */
interface Ending {
  text: string;
  /**
   * The arguments for `createComicLog`, so that the entry is made when it lands. Cancelled exports
   * and plain downloads leave it out and so write nothing to the log.
   */
  log?: Parameters<typeof createComicLog>;
}

/** The host's functions. A browser tab lacks those that ask where to save. */
const hostProcess = (): Partial<typeof platformHost.process> | undefined =>
  platformHost.kind === 'desktop' ? platformHost.process : undefined;

/** Tells the user that this export works only in the desktop's window. */
const needsWindow = (feature: string, hint?: string) =>
  platformHost.kind === 'desktop'
    ? toast.warning(`「${feature}」需要在 Tavrel 的窗口中使用。${hint ?? ''}`)
    : void promptDesktopOnly(feature, { hint });

/** Runs one export, which goes on while the workbench is closed. */
function startExport(
  nodeId: string,
  part: string,
  failure: string,
  run: (comic: ComicProject) => Promise<Ending>,
): void {
  // Four of the exports share the part `comicParts.exports`, while a single page has a part of its
  // own. A falsy result means that the run wasn't started, which the user is told below as an
  // export still going on.
  const started = startComicRun(exportWork, { nodeId, part }, async ({ land }) => {
    try {
      // The comic is read inside the run and renumbered in a copy, so the stored page numbers stay
      // as they are.
      const { text, log } = await run(exportedComic(currentComic(nodeId)));
      // Read-only state is checked after the export, because it may have changed while the run was
      // going on. The files are out by then, so the message is shown even if no entry may be
      // written. A landing that fails is reported as the export's failure, since it comes before
      // the message.
      if (log && !peekCanvasReadonly()) await land({ logs: [createComicLog(...log)] });
      comicToast(text);
    } catch (error) {
      toast.failure(failure, error);
    }
  });
  if (!started) comicToast('正在导出，请稍候');
}

/** The ending that the host's answer leads to. Throws the host's failure. */
function endingOf<Answer extends HostResult>(
  answer: Answer,
  success: (answer: Answer) => Ending,
  cancelled = '已取消导出',
): Ending {
  // This must come before the check of `success`: a cancelled answer without success would
  // otherwise be reported as an error.
  if (answer.cancelled) return { text: cancelled };
  // `||` also replaces an empty error text, so that the user doesn't get a failure without a
  // reason.
  if (!answer.success) throw new Error(answer.error || '未知错误');
  return success(answer);
}

export function exportProject(nodeId: string): void {
  // Taken out into a constant before the run, so that the check below also holds inside the
  // callback and no run is started when the function is missing.
  const { comicExportProject } = hostProcess() ?? {};
  if (!comicExportProject) return void needsWindow('项目包导出', '可先用「多图导出」逐页下载。');
  startExport(nodeId, comicParts.exports, '导出失败', async comic => {
    comicToast('正在准备导出...');
    const answer = await comicExportProject({ comic, projectName: nodeId });
    // Counts that the host leaves out are told as 0.
    return endingOf(answer, ({ pageCount = 0, imageCount = 0 }) => ({
      text: `导出完成 · ${pageCount} 页，${imageCount} 张图`,
      log: ['success', `项目已导出：${pageCount} 页，${imageCount} 张图片。`],
    }));
  });
}

async function downloadPictures(
  nodeId: string,
  comic: ComicProject,
  pageNos: readonly number[],
): Promise<Ending> {
  // `comic` is already renumbered here, so `pageNos` must hold exported numbers, not those stored
  // in the pages. Chosen pages without a picture are dropped and don't count as failed: for pages
  // 1, 2 and 3 with no picture on 2, two downloads are tried.
  const chosen = comic.pages.filter(({ pageNo, image }) => image && pageNos.includes(pageNo));
  if (chosen.length === 0) return { text: '所选页暂无成图' };
  let saved = 0;
  for (const { pageNo, image = '' } of chosen) {
    // The downloads go one after the other. A falsy result counts as a failure and the loop goes
    // on, so 3 chosen and 2 saved gives 1 failed; a thrown error would end the whole export.
    if (await downloadMediaFile(nodeId, image, pageFileName(comic, pageNo))) saved += 1;
  }
  const failed = chosen.length - saved;
  return { text: failed ? `已下载 ${saved} 张，失败 ${failed} 张` : `已下载 ${saved} 张图片` };
}

/** Saves the pictures of these pages, numbered as `exportedPages` does, into a folder. */
export function exportPageImages(nodeId: string, pageNos: readonly number[]): void {
  startExport(nodeId, comicParts.exports, '导出失败', async comic => {
    const host = hostProcess();
    if (!host?.comicExportPageImages) return downloadPictures(nodeId, comic, pageNos);
    comicToast('正在准备导出...');
    const answer = await host.comicExportPageImages({ comic, pageNos });
    // A successful answer can still contain failed pages. With 8 pictures and 2 failures the
    // message ends in “，失败 2 页” and the entry has the level `warn`.
    return endingOf(answer, ({ imageCount = 0, failed = 0 }) => {
      const suffix = failed ? `，失败 ${failed} 页` : '';
      return {
        text: `已导出 ${imageCount} 张图片${suffix}`,
        log: [failed ? 'warn' : 'success', `多图散图已导出：${imageCount} 张${suffix}。`],
      };
    });
  });
}

/** The picture as the host takes it: pictures on the web by their address, all others as bytes. */
async function pictureOf(source: string) {
  // The scheme is matched in any letter case. A source that begins otherwise is turned into a
  // display address and read here, and its bytes go along with it.
  if (/^https?:/i.test(source)) return { source };
  const picture = await readAddressBlob(toDisplayMediaUrl(source), 'image/png');
  return { source, buffer: await picture.arrayBuffer() };
}

/**
 * Exports one page's picture. The user is told the number in the file's name, which in a novel counts through all
 * chapters.
 */
export function exportSinglePage(nodeId: string, { id, image }: ComicPage): void {
  // The whole comic is numbered to find this page's number, since the one on the page passed in
  // may count within its chapter. A page that the numbering leaves out isn't found and ends with
  // the same message as one without a picture.
  const all = exportedComic(currentComic(nodeId));
  const page = all.pages.find(other => other.id === id);
  if (!image || !page) {
    comicToast('该页暂无成图');
    return;
  }
  const { pageNo } = page;
  // The part carries the page's id, so it is distinct from the part the other exports share. The
  // run ignores the comic it is given: name and number were fixed at the click, so the file and
  // the messages agree.
  startExport(nodeId, comicParts.exportedPage(id), `第 ${pageNo} 页导出失败`, async () => {
    const name = pageFileName(all, pageNo);
    const host = hostProcess();
    if (!host?.comicExportPageImage) {
      const isSaved = await downloadMediaFile(nodeId, image, name);
      // A failed download is an ordinary ending here, not a thrown error, and leaves no log entry.
      return { text: isSaved ? `第 ${pageNo} 页已下载` : `第 ${pageNo} 页下载失败` };
    }
    // `pictureOf` is awaited first, so a picture that can't be read fails the export before the
    // host is asked to save.
    const answer = await host.comicExportPageImage({ ...(await pictureOf(image)), defaultName: name });
    return endingOf(
      answer,
      () => ({
        text: `第 ${pageNo} 页已保存`,
        log: ['success', `第 ${pageNo} 页已导出。`, pageNo],
      }),
      '已取消',
    );
  });
}

export function exportVoiceoverText(nodeId: string): void {
  startExport(nodeId, comicParts.exports, '配音文案导出失败', async comic => {
    const text = new Blob([buildVoiceoverText(comic)], { type: 'text/plain;charset=utf-8' });
    const outcome = await saveFileAs(`project_${nodeId}_配音文案.txt`, text, { title: '保存配音文案' });
    if (outcome === 'cancelled') return { text: '已取消' };
    // Counts all exported pages, including those without any spoken words, since the text has a
    // heading for them too.
    const { length } = comic.pages;
    // In the browser the ending has no `log`, so the comic isn't changed by this export.
    if (platformHost.kind === 'web') return { text: `配音文案已下载（${length} 页）` };
    return {
      text: `配音文案已保存（${length} 页）`,
      log: ['success', `配音文案已导出：${length} 页。`],
    };
  });
}

export function exportVoiceoverAudio(nodeId: string): void {
  const { comicExportProject } = hostProcess() ?? {};
  if (!comicExportProject) return void needsWindow('导出配音音频');
  startExport(nodeId, comicParts.exports, '配音音频导出失败', async comic => {
    // The same host function exports the whole project; `mode` asks it for the audio instead. `as
    // const` keeps the mode a literal type rather than a plain string.
    const request = { comic, projectName: nodeId, mode: 'voiceover-audio' } as const;
    return endingOf(await comicExportProject(request), ({ audioCount = 0 }) => ({
      text: `配音音频包已保存（${audioCount} 页）`,
      log: ['success', `配音音频包已导出：${audioCount} 页。`],
    }));
  });
}

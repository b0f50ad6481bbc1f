import { mapList } from '@/canvas/model/lists';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { mayBeCharged } from '@/models/transport/failure';
import { countSheetsUnderWay } from '../cast/sheetBatch';
import { comicToast } from '../editor/projectEdits';
import { activeScope, scopeComic } from '../project/chapters';
import { appendComicLog, inPageOrder, type PageEditDraft, withPageEdit } from '../project/comicProject';
import { type ComicPatch, currentComic, patchComic } from '../project/patch';
import { comicParts, findComicRun, whyPlanHolds } from '../project/runs';
import type { ComicPage, ComicPageHistoryEntry, ComicProject } from '../records';
import { pageHistoryEntry } from './pageWork';
import { comicPageQueue, drawPages } from './queue/comicQueues';
import { pagePromptOf } from './queue/drawPage';

const isLost = ({ status, error = '' }: ComicPage) => status === 'error' && mayBeCharged(error);

/** Why no page can be drawn now, in the user's words. */
function whyHeld(nodeId: string): string | undefined {
  // What changes pages, or reads them all.
  const isHeld = [comicParts.voices, comicParts.watermark].some(part => findComicRun(nodeId, part));
  if (isHeld) return '配音/去水印任务运行中，请稍后';
  return whyPlanHolds(nodeId);
}

/** A page that is drawn before its references are there is paid for in vain, unless the user wants it so. */
async function mayDrawNow(nodeId: string): Promise<boolean> {
  const count = countSheetsUnderWay(nodeId);
  if (count === 0) return true;
  return confirmDialog({
    title: '设定图还没有画完',
    message: `还有 ${count} 张设定图在绘制，现在生图不会参考它们。`,
    confirmLabel: '不等设定图，直接生图',
    danger: false,
  });
}

/** Draws all pages that aren't done. Answers what the user has to know. */
async function startBatch(nodeId: string): Promise<string | undefined> {
  const held = whyHeld(nodeId);
  if (held) return held;
  const comic = currentComic(nodeId);
  const { pages, meta } = scopeComic(comic, activeScope(comic));
  if (pages.length === 0 && !meta.outline?.trim()) return '先在「创作设置」生成方案';
  const open = inPageOrder(pages).filter(
    ({ id, status }) => status !== 'done' && !findComicRun(nodeId, comicParts.page(id)),
  );
  // May have been charged: the user decides about each.
  const lost = open.filter(isLost).length;
  const ids = open.filter(page => !isLost(page)).map(({ id }) => id);
  if (ids.length > 0 && !(await mayDrawNow(nodeId))) return undefined;
  if (ids.length > 0 && drawPages(nodeId, ids) > 0) return undefined;
  return lost > 0 ? `${lost} 页没有收到结果，可能已扣费，请在页上单独重试` : '没有需要生成的页';
}

/** The button above the pages: starts a batch, or takes out the pages that still wait. */
export async function toggleBatch(nodeId: string): Promise<void> {
  const stopped = comicPageQueue(nodeId).clearQueue();
  const word =
    stopped > 0 ? `已停止排队：${stopped} 页保持待生成，在途页跑完自动保存` : await startBatch(nodeId);
  if (word) comicToast(word);
}

export async function drawOnePage(nodeId: string, pageId: string): Promise<void> {
  const isTracked =
    comicPageQueue(nodeId).isTracked(pageId) || findComicRun(nodeId, comicParts.page(pageId)) !== undefined;
  const word = whyHeld(nodeId) ?? (isTracked ? '该页已在生成/排队中' : undefined);
  if (word) comicToast(word);
  else if (await mayDrawNow(nodeId)) drawPages(nodeId, [pageId]);
}

export function cancelQueuedPage(nodeId: string, pageId: string): void {
  if (comicPageQueue(nodeId).cancelQueued(pageId)) comicToast('已取消排队，该页保持待生成');
}

/** Changes one page, with whatever else belongs to the same change. */
export const patchPage = (
  nodeId: string,
  pageId: string,
  change: (page: ComicPage, comic: ComicProject) => ComicPage,
  others: (comic: ComicProject) => ComicPatch = () => ({}),
): boolean =>
  patchComic(nodeId, comic => ({
    ...others(comic),
    pages: mapList(comic.pages, page => (page.id === pageId ? change(page, comic) : page)),
  }));

/** False when the comic can't be changed now: the user still has what he wrote. */
export function savePageEdit(nodeId: string, { id, pageNo }: ComicPage, draft: PageEditDraft): boolean {
  const isSaved = patchPage(
    nodeId,
    id,
    (page, { assets }) =>
      withPageEdit(
        page,
        draft,
        assets.flatMap(({ type, name }) => (type === 'character' ? name.trim() : [])),
      ),
    ({ logs }) => ({
      logs: appendComicLog(logs, 'info', `第 ${pageNo} 页提示词已编辑，标记为待重新生成。`, pageNo),
    }),
  );
  if (isSaved) comicToast('提示词已保存 · 该页标「待重新生成」');
  return isSaved;
}

/** The page shows the earlier picture again; the one that it showed takes its place among the earlier ones. */
export const restorePicture = (nodeId: string, pageId: string, entry: ComicPageHistoryEntry): boolean =>
  patchPage(nodeId, pageId, (page, comic) => {
    const { error: _error, ...rest } = page;
    const others = page.history.filter(({ id }) => id !== entry.id);
    const replaced = page.image && pageHistoryEntry(page.image, pagePromptOf(page, comic), '恢复前');
    return {
      ...rest,
      image: entry.image,
      status: 'done',
      history: replaced ? [replaced, ...others] : others,
    };
  });

/** The other pages keep their numbers. */
export function deletePage(nodeId: string, pageId: string): void {
  comicPageQueue(nodeId).cancelQueued(pageId);
  patchComic(nodeId, ({ pages }) => ({ pages: pages.filter(({ id }) => id !== pageId) }));
}

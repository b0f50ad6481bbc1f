import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { computePriceDisplay } from '@/generation/prices/table/priceDisplay';
import { getPriceTable } from '@/generation/prices/table/priceTableStore';
import { chooseDialog, confirmDialog } from '@/kit/dialogs/confirmDialog';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { countSheetsUnderWay, drawSheets, openSheetsOf } from '../cast/sheetBatch';
import { sheetInputsOf } from '../cast/sheets/sheetSource';
import { comicToast } from '../editor/projectEdits';
import { currentComic } from '../project/patch';
import { notePayer, wishOf } from '../project/runs';
import type { ComicAsset, ComicPage } from '../records';
import { chosenImageModel, comicImageModel } from './drawing/imageModel';
import { comicPageQueue } from './queue/comicQueues';
import { mayLeaveEdits } from './unsavedEdits';

/** Sheets that the user has declined, as they would have been drawn: he is asked again when that has changed. */
const declined = new Set<string>();

/** Offers to draw the pages' missing and outdated sheets first. Answers whether the pages may be drawn now. */
async function drawSheetsFirst(nodeId: string, pages: readonly ComicPage[]): Promise<boolean> {
  const comic = currentComic(nodeId);
  const sheetKey = (card: ComicAsset) => wishOf([card.id, card.image, sheetInputsOf(card, comic)]);
  const sheets = openSheetsOf(pages, comic).filter(sheet => !declined.has(sheetKey(sheet)));
  if (sheets.length === 0) return true;
  const price = computePriceDisplay({
    table: getPriceTable(),
    modelId: chosenImageModel(comic),
    altModelId: comicImageModel(comic),
  });
  const answer = await chooseDialog({
    title: '先画设定图？',
    message: `有 ${sheets.length} 张设定图还没有画，或画风、设定改过。先画好它们，各页的人物和场景才会一致。${price ? `约 ${price.text}。` : ''}`,
    confirmLabel: `先画 ${sheets.length} 张设定图，再生图`,
    altLabel: '直接生图',
    danger: false,
  });
  if (answer === 'alt') for (const sheet of sheets) declined.add(sheetKey(sheet));
  if (answer !== 'confirm') return answer === 'alt';
  const projectId = currentProject()?.id ?? '';
  const isSamePayer = notePayer();
  const { state } = comicPageQueue(nodeId);
  state.setState({ awaitingSheets: pages.map(({ id }) => id) });
  await drawSheets(nodeId, sheets).finally(() => state.setState({ awaitingSheets: [] }));
  if (leftOriginProject(projectId) || !isSamePayer()) return false;
  const ids = new Set(sheets.map(({ id }) => id));
  const isDrawn = !openSheetsOf(pages, currentComic(nodeId)).some(({ id }) => ids.has(id));
  if (!isDrawn) comicToast('有设定图没有画好，或设定又改过，所以还没有开始生图。可在「角色设定」中重新生成');
  return isDrawn;
}

/**
 * Whether pages may be drawn now. Without their references, or the user's last words, they would be paid for in vain,
 * unless he wants them so.
 */
export async function mayDrawNow(nodeId: string, pages: readonly ComicPage[]): Promise<boolean> {
  if (isCanvasReadonly() || !(await mayLeaveEdits(nodeId, pages))) return false;
  const count = countSheetsUnderWay(nodeId);
  if (count === 0) return drawSheetsFirst(nodeId, pages);
  return confirmDialog({
    title: '设定图还没有画完',
    message: `还有 ${count} 张设定图在绘制，现在生图不会参考它们。`,
    confirmLabel: '不等设定图，直接生图',
  });
}

import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { drafts } from '@/kit/drafts';
import { type PageEditDraft, pageEditDraft, pageEditPlace, withPageEdit } from '../project/pageEdit';
import type { ComicPage } from '../records';

/** Unsaved texts that the user has left out once: he is asked again when he has changed them. */
const leftOut = new Set<string>();

/**
 * Whether pages may be made from their saved texts. Others that wait in a page's editor since before a restart look to the
 * user as if he had changed the page. They count where they change the texts that are `used`.
 */
export async function mayLeaveEdits(
  nodeId: string,
  pages: readonly ComicPage[],
  used: (page: ComicPage) => unknown = pageEditDraft,
): Promise<boolean> {
  const edited = pages.flatMap(page => {
    const place = pageEditPlace(nodeId, page.id);
    const typed = drafts.read<Partial<PageEditDraft>>(place, {});
    const key = JSON.stringify([place, typed]);
    const changed = withPageEdit(page, { ...pageEditDraft(page), ...typed });
    const isUsed = JSON.stringify(used(changed)) !== JSON.stringify(used(page));
    return isUsed && !leftOut.has(key) ? { pageNo: page.pageNo, key } : [];
  });
  if (edited.length === 0) return true;
  const isWanted = await confirmDialog({
    title: '分镜的改动还没有保存',
    message: `第 ${edited.map(({ pageNo }) => pageNo).join('、')} 页在「编辑分镜」里的改动还没有保存，现在生成仍用原来的内容。`,
    confirmLabel: '用原来的内容生成',
    danger: false,
  });
  if (isWanted) for (const { key } of edited) leftOut.add(key);
  return isWanted;
}

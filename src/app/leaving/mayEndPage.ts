import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { drafts } from '@/kit/drafts';
import { zLayers } from '@/kit/zLayers';
import { inTheAir } from '@/orders/inTheAir';

export const askBeforeClosing = (title: string, message: string, cancelLabel: string) =>
  confirmDialog({
    title,
    message,
    confirmLabel: '仍要关闭',
    cancelLabel,
    danger: true,
    zIndex: zLayers.BLOCKER + 20,
  });

/** Asks before the page ends on what no later page could have: large drafts, and results. True when it may end. */
export async function mayEndPage(runs = inTheAir.size): Promise<boolean> {
  drafts.storeNow();
  const unstored = drafts.unstored().length;
  const lost = `${unstored} 份草稿过大，或本机存储空间不足。现在关闭会丢失它们。`;
  if (unstored > 0 && !(await askBeforeClosing('草稿还没有保存', lost, '继续编辑'))) return false;
  const unfetched = `${runs} 个结果还在生成，或还没有存到本机。现在关闭就无法取回，但可能已经扣费。`;
  return runs === 0 || askBeforeClosing('还有结果没有取回', unfetched, '继续等待');
}

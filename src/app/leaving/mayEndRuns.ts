import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { zLayers } from '@/kit/zLayers';
import { inTheAir } from '@/orders/inTheAir';

/** Asks before the page ends on results that no later page could fetch. True when it may end. */
export async function mayEndRuns(count = inTheAir.size): Promise<boolean> {
  if (count === 0) return true;
  return confirmDialog({
    title: '还有结果没有取回',
    message: `${count} 个结果还在生成，或还没有存到本机。现在关闭就无法取回，但可能已经扣费。`,
    confirmLabel: '仍要关闭',
    cancelLabel: '继续等待',
    danger: true,
    zIndex: zLayers.BLOCKER + 20,
  });
}

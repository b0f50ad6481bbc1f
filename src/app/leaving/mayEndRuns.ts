import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { zLayers } from '@/kit/zLayers';

/** Asks before the page ends on results that no later page could fetch. True when it may end. */
export async function mayEndRuns(): Promise<boolean> {
  // A page that hasn't loaded the runs yet has none, and the home's script stays small.
  const size = await import('@/generation/runner/runTables').then(
    ({ unstoredRuns }) => unstoredRuns.size,
    () => 0,
  );
  if (size === 0) return true;
  return confirmDialog({
    title: '还有结果没有取回',
    message: `${size} 个结果还在生成。现在关闭就无法取回，但可能已经扣费。`,
    confirmLabel: '仍要关闭',
    cancelLabel: '继续等待',
    danger: true,
    zIndex: zLayers.BLOCKER + 20,
  });
}

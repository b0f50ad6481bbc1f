/*
 * Keeps the state behind the collection of unused media: the last plan and the batches in the
 * trash. A scan yields a plan with a token, the sweep hands the token back to move the files into
 * the trash, and from there they are restored or purged. Those three end by loading the batches
 * anew, which also drops the plan, because it may no longer match the disk. All actions share one
 * useAttempt, so a second one is ignored while the first is running.
 */
import { useEffect, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { type MediaGcPlanResult, type MediaTrashBatch, sweptElsewhere } from '@/common/bridge/mediaGcApi';
import { errorMessage } from '@/common/errors';
import { formatBytes } from '@/common/formatBytes';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { planMediaGc, purgeMediaTrash, sweepMediaGc } from '@/projects/collection/mediaGc';
import { platformMedia } from '@/storage/media/platformMedia';
import { useAttempt } from './attempt';

const foreignText = '回收站里的文件由另一个 Tavrel 移入，请在那里恢复或清空';

/**
 * Also serve as keys: useAttempt exposes the failure text of the running work, and the comparison
 * with these tells a scan from a sweep.
 */
const failures = { scan: '扫描失败', sweep: '移入回收站失败' };

const ifAny = (count: number, text: string) => (count > 0 ? text : '');

/** Finding the media that nothing uses, and the trash into which they go. */
export function useMediaCollection(isAvailable: boolean) {
  const root = useApiConfigStore(state => state.storageRootPath);
  const [reclaimable, setReclaimable] = useState<MediaGcPlanResult>();
  const [trashBatches, setTrashBatches] = useState<MediaTrashBatch[]>([]);
  const { busyWith, attempt } = useAttempt();
  const hasForeign = trashBatches.some(({ foreign }) => foreign);

  // The trash counts as empty where the platform can't list it or the listing fails.
  async function loadTrashBatches() {
    setReclaimable(undefined);
    setTrashBatches(
      (await platformMedia()
        .mediaTrashList?.()
        .catch(() => [])) ?? [],
    );
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each root has a trash of its own
  useEffect(() => void (isAvailable && loadTrashBatches()), [isAvailable, root]);

  async function scan() {
    if (platformMedia().mediaGcPlan) setReclaimable(await planMediaGc());
    else toast.warning('当前环境没有本地文件回收能力');
  }

  async function sweep({ token, files, bytes }: MediaGcPlanResult) {
    const message = `将把 ${files} 个本机没有任何项目在用的素材（${formatBytes(bytes)}）移入文件回收站。文件不会自动删除，随时可以恢复。`;
    // Asked within the attempt, so the other actions stay blocked while the dialog is open.
    // Declining keeps the plan.
    if (!(await confirmDialog({ title: '移入回收站', message, confirmLabel: '移入回收站' }))) return;
    const { moved, failed, ...swept } = await sweepMediaGc(token).catch(error => {
      // After most failures the plan is dropped and the user has to scan again; only
      // sweptElsewhere leaves it standing. The error is thrown on for useAttempt to show.
      if (errorMessage(error) !== sweptElsewhere) setReclaimable(undefined);
      throw error;
    });
    const text = `已移入回收站：${moved} 个文件（${formatBytes(swept.bytes)}）${ifAny(failed.length, `；${failed.length} 个失败`)}`;
    // Warns only if nothing was moved: 5 moved and 2 failed is still a success, with the 2
    // mentioned in the text.
    toast[moved === 0 && failed.length > 0 ? 'warning' : 'success'](text, 5000);
    await loadTrashBatches();
  }

  async function restore(batch: string) {
    const { restored, skipped, failed } = await platformHost.media.mediaTrashRestore(batch);
    const text = `已恢复 ${restored} 个文件${ifAny(skipped, `，${skipped} 个原位已有同名文件跳过`)}`;
    // The order counts: failures come first, then the case in which nothing happened while foreign
    // batches are listed. Skipped files count as handled, so 0 restored and 3 skipped is a
    // success.
    if (failed > 0) toast.warning(`${text}；${failed} 个未能恢复，仍在回收站里`, 5000);
    else if (restored + skipped === 0 && hasForeign) toast.warning(foreignText);
    else toast.success(text);
    await loadTrashBatches();
  }

  async function purge() {
    const message = '回收站里的文件将被永久删除。删除前会再次核对：仍在使用的文件会放回原位，不会删除。';
    if (!(await confirmDialog({ title: '清空文件回收站', message, confirmLabel: '永久删除' }))) return;
    const { removedBatches, files, bytes, restored, keptBatches } = await purgeMediaTrash();
    const text = `已永久删除 ${files} 个文件（${formatBytes(bytes)}）${ifAny(restored, `；${restored} 个仍在使用的文件已放回原位`)}`;
    if (keptBatches > 0) toast.warning(`${text}；${keptBatches} 批里有文件放不回原位，整批保留未删`, 5000);
    else if (removedBatches + restored === 0 && hasForeign) toast.warning(foreignText);
    else toast.success(text);
    await loadTrashBatches();
  }

  return {
    reclaimable,
    trashBatches,
    isScanning: busyWith === failures.scan,
    isSweeping: busyWith === failures.sweep,
    handleScanReclaimable: () => attempt(failures.scan, scan),
    // Does nothing without a plan. The sweep gets the plan of this render, so the dialog names the
    // figures that the row shows.
    handleSweepToTrash: () => reclaimable && attempt(failures.sweep, () => sweep(reclaimable)),
    handleRestoreTrash: (batch: string) => attempt('恢复失败', () => restore(batch)),
    handlePurgeTrash: () => attempt('清空失败', purge),
  };
}

export type MediaCollection = ReturnType<typeof useMediaCollection>;

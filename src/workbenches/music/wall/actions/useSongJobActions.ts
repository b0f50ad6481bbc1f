import { useRef, useState } from 'react';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { confirmGivingUp } from '@/orders/confirmGivingUp';
import { orderBook } from '@/orders/services';
import { musicJobRunner } from '../../jobs/musicJobRunner';
import type { MusicWork } from '../../model/musicWork';
import { musicSongStore } from '../../model/songs';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';

const paidAnyway = {
  title: '取消本次生成？',
  message: '已提交的任务仍会扣费，取消后费用不予退还。',
  confirmLabel: '取消生成',
  cancelLabel: '继续等待',
};

/** The actions of a song's row and its drawer on its making: retry, cancel and remove. */
export function useSongJobActions(
  song: Pick<MusicWork, 'id' | 'job'>,
  actions: Pick<MusicWorkbenchActions, 'closeDrawer'>,
  isSelected: boolean,
) {
  const [retrying, setRetrying] = useState(false);
  const isBusy = useRef(false);
  const { id, job } = song;

  async function retry() {
    if (isBusy.current) return;
    isBusy.current = true;
    try {
      requireGatewayKey();
      setRetrying(true);
      await musicJobRunner.retry(id, job?.textModelId ?? null);
      toast.info('已重新提交生成任务');
    } catch (error) {
      toast.failure('重试失败', error);
    } finally {
      isBusy.current = false;
      setRetrying(false);
    }
  }

  async function cancel() {
    if (!(await confirmDialog(paidAnyway))) return;
    // The song may be finished by now: then it is a work, and stays.
    if (musicSongStore.get(id)?.status !== 'generating') return;
    try {
      await musicJobRunner.cancel(id);
      if (isSelected) actions.closeDrawer();
      toast.warning('已取消生成，费用不予退还');
    } catch (error) {
      toast.failure('取消失败', error);
    }
  }

  async function remove() {
    try {
      // Nothing can be had of an order that nobody has answered.
      const isPaid = (await orderBook.openOrders({ id })).some(({ state }) => state !== 'sent');
      if (isPaid && !(await confirmGivingUp())) return;
      await musicJobRunner.cancel(id);
      toast.success('已移除失败记录');
    } catch (error) {
      toast.failure('移除失败', error);
    }
  }

  return { retrying, retry, cancel, remove };
}

import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { mayBeCharged } from '@/models/transport/failure';

/** Asks first where nobody knows whether the failed order was charged. */
export const mayOrderAgain = async (failReason = ''): Promise<boolean> =>
  !mayBeCharged(failReason) ||
  confirmDialog({
    title: '重新提交？',
    message: '上次提交没有收到结果，可能已经扣费。重新提交会再次扣费。',
    confirmLabel: '重新提交',
  });

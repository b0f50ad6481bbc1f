import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { tellsUnknownOutcome } from '@/models/transport/deliveryOutcome';

/** Asks first where nobody knows whether the failed order was charged. */
export const mayOrderAgain = async (failReason = ''): Promise<boolean> =>
  !tellsUnknownOutcome(failReason) ||
  confirmDialog({
    title: '重新提交？',
    message: '上次提交没有收到结果，可能已经扣费。重新提交会再次扣费。',
    confirmLabel: '重新提交',
  });

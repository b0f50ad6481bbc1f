import { confirmDialog } from '@/kit/dialogs/confirmDialog';

/** Asks before results are given up that are paid for and can still be had. */
export const confirmGivingUp = (): Promise<boolean> =>
  confirmDialog({
    title: '移除任务',
    message: '这次生成已经付过费，点「重试」就能取回，不再计费。移除后无法取回。',
    confirmLabel: '移除',
    danger: true,
  });

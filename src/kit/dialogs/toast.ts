import { inPlainWords } from '@/common/plainWords';
import { sendWindowEvent } from '@/common/windowEvents';
import { neighbours } from '../neighbours';
import type { ToastRequest, ToastType } from './events';

/** A time in ms, or the time, place and subject of the toast. */
export type ToastOptions = number | Pick<ToastRequest, 'duration' | 'position' | 'id' | 'wayOut'>;

function sender(type: ToastType) {
  return (message: string, options: ToastOptions = {}): void => {
    const details = typeof options === 'number' ? { duration: options } : options;
    sendWindowEvent('global-toast', { message: inPlainWords(message), type, ...details });
  };
}

type FailureOptions = Pick<ToastRequest, 'id'> & {
  /** The message stays until it is clicked, because the user has waited long and nothing else tells it. */
  stands?: boolean;
};

function failure(what: string, error: unknown, { id, stands }: FailureOptions = {}): void {
  const words = neighbours.wordFailure(error);
  if (!words) return;
  const { text, wayOut, mayBeCharged } = words;
  const isStanding = stands || mayBeCharged;
  toast.error(text.startsWith(what) ? text : `${what}：${text || '请稍后重试'}`, {
    id: id ?? (isStanding ? what : undefined),
    wayOut,
    duration: isStanding ? Number.POSITIVE_INFINITY : wayOut && 8000,
  });
}

/**
 * One short message. It replaces the one before it, but for an error, which keeps its time:
 *
 *     toast.info('正在上传…', { id: 'upload' });
 *     toast.success('已上传', { id: 'upload' });
 */
export const toast = {
  info: sender('info'),
  success: sender('success'),
  warning: sender('warning'),
  error: sender('error'),
  /** Says what has failed, and why: give it the error itself. */
  failure,
};

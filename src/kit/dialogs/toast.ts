import { inPlainWords } from '@/common/plainWords';
import { sendWindowEvent } from '@/common/windowEvents';
import type { ToastRequest, ToastType } from './events';

/** A time in ms, or the time, place and subject of the toast. */
export type ToastOptions = number | Pick<ToastRequest, 'duration' | 'position' | 'id'>;

function sender(type: ToastType) {
  return (message: string, options: ToastOptions = {}): void => {
    const details = typeof options === 'number' ? { duration: options } : options;
    sendWindowEvent('global-toast', { message: inPlainWords(message), type, ...details });
  };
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
};

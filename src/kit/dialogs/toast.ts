import { sendWindowEvent } from '@/common/windowEvents';
import type { ToastPosition, ToastType } from './events';

/** A time in ms, or the time and place of the toast. */
export type ToastOptions = number | { duration?: number; position?: ToastPosition };

function sender(type: ToastType) {
  return (message: string, options: ToastOptions = {}): void => {
    const details = typeof options === 'number' ? { duration: options } : options;
    sendWindowEvent('global-toast', { message, type, ...details });
  };
}

/** One short message in the page's one toast, which replaces the message before it. */
export const toast = {
  info: sender('info'),
  success: sender('success'),
  warning: sender('warning'),
  error: sender('error'),
};

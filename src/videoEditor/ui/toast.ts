import { create } from 'zustand';

export type ToastKind = 'success' | 'info' | 'warning' | 'error' | 'loading';

export interface ToastOptions {
  description?: string;
  /** A toast takes the place of the one with the same id. */
  id?: string;
  /** Whether the toast stays until it is dismissed, or a success until it is seen: the user may look elsewhere. */
  stands?: boolean;
}

export interface Toast extends ToastOptions {
  id: string;
  kind: ToastKind;
  message: string;
}

/** Oldest first. */
export const useToasts = create<{ toasts: readonly Toast[] }>(() => ({ toasts: [] }));

let lastId = 0;

/** Answers the toast's id. */
const sender =
  (kind: ToastKind) =>
  (message: string, { id = `toast-${++lastId}`, ...options }: ToastOptions = {}): string => {
    const next = { id, kind, message, ...options };
    useToasts.setState(({ toasts }) => ({
      toasts: toasts.some(old => old.id === id)
        ? toasts.map(old => (old.id === id ? next : old))
        : [...toasts, next],
    }));
    return id;
  };

interface PromiseTexts<Result> {
  loading: string;
  success: string | ((result: Result) => string);
  error: string | ((error: unknown) => string);
}

/** The editor's notices. They stack, so that one file's failure isn't hidden by the next file's success. */
export const toast = {
  success: sender('success'),
  info: sender('info'),
  warning: sender('warning'),
  error: sender('error'),
  /** Stays until it is replaced or dismissed. */
  loading: sender('loading'),

  dismiss(id: string): void {
    useToasts.setState(({ toasts }) => ({ toasts: toasts.filter(other => other.id !== id) }));
  },

  /** One toast that follows the work, whose result or failure goes on to the caller. */
  async promise<Result>(
    work: Promise<Result>,
    { loading, success, error }: PromiseTexts<Result>,
  ): Promise<Result> {
    const id = toast.loading(loading);
    try {
      const result = await work;
      toast.success(typeof success === 'string' ? success : success(result), { id });
      return result;
    } catch (failure) {
      toast.error(typeof error === 'string' ? error : error(failure), { id });
      throw failure;
    }
  },
};

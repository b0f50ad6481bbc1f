import type { WayOut } from '../neighbours';

export type ToastType = 'info' | 'success' | 'warning' | 'error';
export type ToastPosition = 'top' | 'center' | 'above-bottombar';

export interface ToastRequest {
  message: string;
  type: ToastType;
  /** "top" when absent. */
  position?: ToastPosition;
  /** In ms; 3000 when absent. What is infinite stands until it is clicked, and a success until it is seen. */
  duration?: number;
  /**
   * Names what the message is about. The next with this id takes its place. An "info" without a `duration` tells of work
   * that runs, and stands until then.
   */
  id?: string;
  /** Shown as a button. */
  wayOut?: WayOut;
}

/** A question for the one confirm dialog of the page. */
export interface ConfirmOptions {
  /** "确认" when empty. */
  title?: string;
  message: string;
  /** "确定" when empty. */
  confirmLabel?: string;
  /** "取消" when empty. */
  cancelLabel?: string;
  /** Adds a third button between the two others. */
  altLabel?: string;
  /** The confirm button looks dangerous unless this is exactly false. */
  danger?: boolean;
  /** For questions asked over other modal layers. */
  zIndex?: number;
}

export type ConfirmResult = 'confirm' | 'cancel' | 'alt';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Shows a message in the one toast of the page. */
    'global-toast': ToastRequest;
  }
}

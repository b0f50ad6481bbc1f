import type { ReactNode } from 'react';
import { Modal, type ModalProps } from '../overlays/Modal';

export interface GlobalModalProps
  extends Pick<
    ModalProps,
    | 'open'
    | 'onClose'
    | 'title'
    | 'width'
    | 'height'
    | 'scrimClosable'
    | 'keepsTexts'
    | 'initialFocus'
    | 'sub'
    | 'footer'
    | 'children'
  > {
  /** A column beside the main area, such as the tabs of the settings. */
  nav?: ReactNode;
}

/** Which of the studio's own dialogs a click beside them closes. */
export const closesAtScrim = { annPopup: true, contactModal: true, topupModal: false } as const;

const classNames = {
  scrim: 'g-scrim',
  panel: 'gmodal',
  head: 'gm-head',
  title: 'gm-head-title',
  close: 'gm-x',
  body: 'gm-body',
  foot: 'gm-foot',
};

/** The frame of the main window's own dialogs. */
export function GlobalModal({
  nav,
  initialFocus = nav ? '[aria-current="true"]' : undefined,
  children,
  ...modal
}: GlobalModalProps) {
  return (
    <Modal {...modal} exitMs={180} classNames={classNames} initialFocus={initialFocus}>
      {nav && <nav className="gm-nav">{nav}</nav>}
      <div className="gm-main">{children}</div>
    </Modal>
  );
}

/** One entry of a dialog's `nav`. */
export function NavEntry({
  isCurrent,
  onClick,
  children,
}: {
  isCurrent: boolean;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <button type="button" className="gm-nav-entry" aria-current={isCurrent} onClick={onClick}>
      {children}
    </button>
  );
}

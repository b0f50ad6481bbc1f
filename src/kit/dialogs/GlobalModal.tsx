import type { ReactNode } from 'react';
import { DialogFrame, type DialogFrameProps } from '../overlays/DialogFrame';
import { zLayers } from '../zLayers';

export interface GlobalModalProps
  extends Pick<
    DialogFrameProps,
    'open' | 'onClose' | 'title' | 'width' | 'height' | 'scrimClosable' | 'footer' | 'children'
  > {
  /** A column beside the main area, such as the tabs of the settings. */
  nav?: ReactNode;
  /** Opened over another overlay. */
  sub?: boolean;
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

/**
 * The frame of the main window's own dialogs. Its content can close it without a handler, by an element with the
 * attribute `data-gclose`.
 */
export function GlobalModal({ nav, sub = false, children, ...dialog }: GlobalModalProps) {
  return (
    <DialogFrame
      {...dialog}
      exitMs={180}
      scrimLayer={sub ? zLayers.SUB_SCRIM : zLayers.SCRIM}
      panelLayer={sub ? zLayers.SUB_MODAL : zLayers.MODAL}
      classNames={classNames}
      closeMark="[data-gclose]"
    >
      {nav && <nav className="gm-nav">{nav}</nav>}
      <div className="gm-main">{children}</div>
    </DialogFrame>
  );
}

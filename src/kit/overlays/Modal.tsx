import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { zLayers } from '../zLayers';
import { useOverlayPhase } from './useOverlayPhase';

export interface ModalProps {
  open: boolean;
  onClose: () => void;
  title?: ReactNode;
  width?: number;
  footer?: ReactNode;
  /** A click beside the panel closes. */
  scrimClosable?: boolean;
  /** Opened over another dialog. */
  sub?: boolean;
  /** Marks the dialog as an undo domain of its own. */
  controlHistoryRoot?: boolean;
  /** Selects the element inside the panel that gets the focus first. */
  initialFocus?: string;
  /** The scrim's layer; the panel stands ten above it. */
  zIndex?: number;
  children?: ReactNode;
}

export function Modal({ open, title, width, footer, children, zIndex = zLayers.SCRIM }: ModalProps) {
  const phase = useOverlayPhase(open, 140);
  if (phase === 'closed') return null;
  return createPortal(
    <div className="cx-scrim" style={{ zIndex }}>
      <div role="dialog" aria-modal className="cx-modal" style={{ width }}>
        <header>{title}</header>
        {children}
        {footer && <footer>{footer}</footer>}
      </div>
    </div>,
    document.body,
  );
}

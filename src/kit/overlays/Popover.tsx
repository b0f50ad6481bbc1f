import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { zLayers } from '../zLayers';
import { useOverlayPhase } from './useOverlayPhase';

export type Placement = 'top' | 'bottom' | 'left' | 'right';

export interface Edges {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export interface PopoverProps {
  open: boolean;
  onClose: () => void;
  anchorEl: Element | null;
  placement?: Placement;
  align?: 'start' | 'center';
  /** False draws the popover in place instead of in the document body. */
  portal?: boolean;
  zIndex?: number;
  gap?: number;
  /** Popovers of one group belong together: a press in one doesn't close the others. */
  group?: string;
  /** What the popover must stay inside; the window by default. */
  boundary?: Element | Edges | null;
  className?: string;
  children: ReactNode;
}

export function Popover({
  open,
  anchorEl,
  zIndex = zLayers.POPOVER,
  gap = 8,
  portal = true,
  children,
}: PopoverProps) {
  const phase = useOverlayPhase(open, 140);
  if (phase === 'closed' || !anchorEl) return null;
  const anchor = anchorEl.getBoundingClientRect();
  const panel = (
    <div
      className="cx-popover"
      style={{ position: 'fixed', left: anchor.left, top: anchor.bottom + gap, zIndex }}
    >
      {children}
    </div>
  );
  return portal ? createPortal(panel, document.body) : panel;
}

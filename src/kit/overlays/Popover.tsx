import { type ReactNode, useEffect, useEffectEvent, useId, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { leaveFocusedField } from '../keys';
import { zLayers } from '../zLayers';
import { OverlayContext, useOverlayContext } from './overlayContext';
import { useOverlayRoot } from './overlayRoot';
import { usePopoverStack } from './overlayStack';
import { type Edges, type Placement, placePopover } from './place';
import { useOverlayPhase } from './useOverlayPhase';
import './popover.css';

export interface PopoverProps {
  open: boolean;
  onClose: () => void;
  anchorEl: Element | null;
  placement?: Placement;
  align?: 'start' | 'center' | 'end';
  /** False draws the popover in place instead of in the document body. */
  portal?: boolean;
  zIndex?: number;
  gap?: number;
  /** Popovers of one group belong together: a press in one doesn't close the others. */
  group?: string;
  /** A press outside leaves it open. */
  persistent?: boolean;
  /** What the popover must stay inside; the window by default. */
  boundary?: Element | Edges | null;
  className?: string;
  /** Draws its own surface, or takes that of the class "cx-panel". */
  children: ReactNode;
}

/** The part of the page that is panned and zoomed with the canvas. */
const canvasViewport = '.react-flow__viewport';

const exitMs = 140;

/** A floating piece that stands beside its anchor and follows it. Escape or a press outside asks to close it. */
export function Popover({
  open,
  onClose,
  anchorEl,
  placement = 'bottom',
  align = 'start',
  portal = true,
  zIndex = zLayers.POPOVER,
  gap = 8,
  group,
  persistent = false,
  boundary,
  className,
  children,
}: PopoverProps) {
  const phase = useOverlayPhase(open, exitMs);
  const panelRef = useRef<HTMLDivElement>(null);
  const id = useId();
  const around = useOverlayContext();
  const popovers = `${around.popovers} ${id}`.trim();
  const isShown = phase !== 'closed' && anchorEl !== null;
  const root = useOverlayRoot(isShown);
  const isOnCanvas = anchorEl?.closest(canvasViewport) != null;

  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!isShown || !panel) return;
    let frame = 0;
    const follow = () => {
      frame = requestAnimationFrame(follow);
      if (!anchorEl.isConnected) return;
      const position = placePopover(
        anchorEl.getBoundingClientRect(),
        { width: panel.offsetWidth, height: panel.offsetHeight },
        { placement, align, gap, bounds: isOnCanvas ? undefined : edgesOf(boundary) },
      );
      panel.style.left = `${position.left}px`;
      panel.style.top = `${position.top}px`;
    };
    follow();
    return () => cancelAnimationFrame(frame);
  }, [isShown, anchorEl, placement, align, gap, boundary, isOnCanvas]);

  usePopoverStack(isShown && phase !== 'exiting', () => {
    onClose();
    if (anchorEl instanceof HTMLElement) anchorEl.focus({ preventScroll: true });
  });

  const requestClose = useEffectEvent(onClose);
  useEffect(() => {
    if (!isShown || persistent) return;
    const closeOnOutsidePress = ({ target }: PointerEvent) => {
      if (!(target instanceof Element) || anchorEl.contains(target)) return;
      const pressed = target.closest<HTMLElement>('[data-popovers]')?.dataset;
      const isInside = pressed?.popovers?.split(' ').includes(id);
      const isInGroup = group !== undefined && pressed?.popoverGroup === group;
      if (isInside || isInGroup) return;
      // Some buttons keep a press from moving the focus, and what was typed here would be lost.
      if (panelRef.current?.contains(document.activeElement)) leaveFocusedField();
      requestClose();
    };
    document.addEventListener('pointerdown', closeOnOutsidePress, true);
    return () => document.removeEventListener('pointerdown', closeOnOutsidePress, true);
  }, [isShown, persistent, anchorEl, group, id]);

  if (!isShown) return null;
  const layer = isOnCanvas ? zLayers.NODE_UI : Math.max(zIndex, around.minLayer);
  const panel = (
    <div
      ref={panelRef}
      className={`cx-popover ${phase === 'open' ? 'show' : ''} ${className ?? ''}`}
      style={{ zIndex: layer }}
      data-placement={placement}
      data-popovers={popovers}
      data-popover-group={group}
    >
      <OverlayContext value={{ popovers, minLayer: layer }}>{children}</OverlayContext>
    </div>
  );
  return portal ? createPortal(panel, root) : panel;
}

function edgesOf(boundary: Element | Edges | null | undefined): Edges {
  if (boundary instanceof Element) return boundary.getBoundingClientRect();
  return boundary ?? { top: 0, left: 0, right: window.innerWidth, bottom: window.innerHeight };
}

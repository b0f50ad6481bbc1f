import { type MouseEvent, useCallback, useState } from 'react';
import { createPortal } from 'react-dom';
import { keepInside } from '@/kit/keepInside';
import { zLayers } from '../zLayers';
import { DropdownMenu } from './DropdownMenu';
import type { MenuItem } from './MenuList';
import { overlayRoot } from './overlayRoot';

interface Point {
  x: number;
  y: number;
}

export interface PointerMenuProps {
  /** In window coordinates; nothing while it is closed. */
  at: Point | null;
  onClose: () => void;
  items: readonly MenuItem[];
  'aria-label'?: string;
}

/** `open` is for `onContextMenu`; the rest is for the menu. */
export function usePointerMenu() {
  const [at, setAt] = useState<Point | null>(null);
  const open = useCallback((event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    setAt({ x: event.clientX, y: event.clientY });
  }, []);
  const onClose = useCallback(() => setAt(null), []);
  return { at, open, onClose };
}

/** React hands a portal's events to the elements around it, which would take a press on the menu for one on them. */
/** A menu at the pointer. */
export function PointerMenu({ at, ...menu }: PointerMenuProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  if (!at) return null;
  return createPortal(
    <span
      ref={setAnchor}
      role="none"
      style={{ position: 'fixed', left: at.x, top: at.y }}
      onPointerDown={keepInside}
      onMouseDown={keepInside}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={event => {
        event.preventDefault();
        keepInside(event);
      }}
    >
      {anchor && (
        <DropdownMenu
          {...menu}
          open
          anchorEl={anchor}
          className="cx-pointer-menu"
          gap={2}
          zIndex={zLayers.MENU}
        />
      )}
    </span>,
    overlayRoot(),
  );
}

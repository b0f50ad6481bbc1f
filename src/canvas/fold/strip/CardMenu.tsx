import { useState } from 'react';
import { createPortal } from 'react-dom';
import { DropdownMenu, type DropdownMenuProps } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';

interface CardMenuProps extends Pick<DropdownMenuProps, 'items' | 'placement' | 'onClose'> {
  /** The card's place in the window. */
  at: DOMRect;
}

/** The menu of a card. Anchored at the card itself it would count as part of the canvas, and lie under the console. */
export function CardMenu({ at: { left, top, width, height }, ...menu }: CardMenuProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const style = { position: 'fixed', left, top, width, height, pointerEvents: 'none' } as const;
  return (
    <>
      {createPortal(<svg ref={setAnchor} aria-hidden style={style} />, document.body)}
      <DropdownMenu {...menu} open anchorEl={anchor} zIndex={zLayers.MENU} />
    </>
  );
}

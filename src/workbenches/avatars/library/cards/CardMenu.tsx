import { Ellipsis } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { useHoverOpenState } from '@/kit/overlays/useHoverOpenState';

/** What else can be done with a card. Opens by a click, or when the pointer rests on it. */
export function CardMenu({ items }: { items: readonly MenuItem[] }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const { open, openNow, closeNow, triggerProps, contentProps } = useHoverOpenState();
  return (
    <>
      <IconButton
        ref={setAnchor}
        size="sm"
        label="更多操作"
        aria-haspopup="menu"
        aria-expanded={open}
        {...triggerProps}
        onClick={openNow}
      >
        <Ellipsis />
      </IconButton>
      <DropdownMenu
        open={open}
        anchorEl={anchor}
        align="end"
        takesFocus={false}
        items={items}
        onClose={closeNow}
        onContentMouseEnter={contentProps.onPointerEnter}
        onContentMouseLeave={contentProps.onPointerLeave}
      />
    </>
  );
}

import { Ellipsis } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { IconButton, type IconButtonProps } from '../controls/IconButton';
import { DropdownMenu, type DropdownMenuProps } from './DropdownMenu';
import { useHoverOpenState } from './useHoverOpenState';

interface MoreMenuProps
  extends Pick<DropdownMenuProps, 'items' | 'placement' | 'align' | 'zIndex'>,
    Omit<IconButtonProps, 'label' | 'children' | 'ref' | 'onClick'> {
  /** The button's accessible name. */
  label?: string;
  /** The menu also opens when the pointer rests on the button. */
  opensOnHover?: boolean;
  onOpenChange?(isOpen: boolean): void;
}

/** The button behind which stands what else can be done with a card or a row. */
export function MoreMenu({
  items,
  placement,
  align = 'end',
  zIndex,
  label = '更多操作',
  opensOnHover = false,
  onOpenChange,
  ...button
}: MoreMenuProps) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const { open, openNow, closeNow, toggle, triggerProps, contentProps } = useHoverOpenState();
  const isOpen = open && !button.disabled;
  const report = useEffectEvent((isOpen: boolean) => onOpenChange?.(isOpen));
  useEffect(() => report(isOpen), [isOpen]);
  return (
    <>
      <IconButton
        {...button}
        {...(opensOnHover && triggerProps)}
        ref={setAnchor}
        label={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={opensOnHover ? openNow : toggle}
      >
        <Ellipsis />
      </IconButton>
      <DropdownMenu
        open={isOpen}
        anchorEl={anchor}
        placement={placement}
        align={align}
        zIndex={zIndex}
        takesFocus={!opensOnHover}
        className="cx-pointer-menu"
        items={items}
        onClose={closeNow}
        onContentMouseEnter={opensOnHover ? contentProps.onPointerEnter : undefined}
        onContentMouseLeave={opensOnHover ? contentProps.onPointerLeave : undefined}
      />
    </>
  );
}

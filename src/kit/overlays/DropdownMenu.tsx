import { useId } from 'react';
import { type MenuItem, MenuList } from './MenuList';
import { Popover, type PopoverProps } from './Popover';

export interface DropdownMenuProps extends Omit<PopoverProps, 'children' | 'boundary'> {
  items: readonly MenuItem[];
  /** The item that gets the focus in place of the first one. */
  startKey?: string;
  /** False for a menu that opens under the pointer: the user may be typing elsewhere. */
  takesFocus?: boolean;
  minWidth?: number;
  'aria-label'?: string;
  onContentMouseEnter?: () => void;
  onContentMouseLeave?: () => void;
}

/** A menu beside the element that opened it. Choosing an item closes it. */
export function DropdownMenu({
  items,
  startKey,
  takesFocus = true,
  minWidth,
  'aria-label': label,
  onContentMouseEnter,
  onContentMouseLeave,
  ...popover
}: DropdownMenuProps) {
  const ownGroup = useId();
  const { group = ownGroup, anchorEl, onClose } = popover;
  const closeAll = () => {
    // Unless the chosen command has moved it, the focus would vanish with the menu.
    const isFocusInMenu = document.activeElement?.closest('.cx-menu');
    if (isFocusInMenu && anchorEl instanceof HTMLElement) anchorEl.focus({ preventScroll: true });
    onClose();
  };
  return (
    <Popover {...popover} group={group}>
      <MenuList
        items={items}
        group={group}
        autoFocusFirst={takesFocus}
        startKey={startKey}
        minWidth={minWidth}
        aria-label={label}
        onRequestCloseAll={closeAll}
        onContentMouseEnter={onContentMouseEnter}
        onContentMouseLeave={onContentMouseLeave}
      />
    </Popover>
  );
}

import { type MenuItem, MenuList } from './MenuList';
import { Popover, type PopoverProps } from './Popover';

export interface DropdownMenuProps extends Omit<PopoverProps, 'children' | 'boundary' | 'className'> {
  items: readonly MenuItem[];
  minWidth?: number;
  onContentMouseEnter?: () => void;
  onContentMouseLeave?: () => void;
}

export function DropdownMenu({ items, minWidth, ...popover }: DropdownMenuProps) {
  return (
    <Popover {...popover}>
      <MenuList items={items} minWidth={minWidth} onRequestCloseAll={popover.onClose} />
    </Popover>
  );
}

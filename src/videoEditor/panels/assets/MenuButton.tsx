/*
 * Joins an icon button, its tooltip and a dropdown menu, with usePopoverButton supplying the props
 * that tie button and menu together.
 */
import type { ReactNode } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';

interface MenuButtonProps {
  /** The button's name and its tooltip. */
  label: string;
  items: readonly MenuItem[];
  active?: boolean;
  disabled?: boolean;
  children: ReactNode;
}

/** An icon in a panel's header that opens a menu. */
export function MenuButton({ label, items, ...icon }: MenuButtonProps) {
  // These button props are spread after the caller's, so they win a clash. The tooltip gets null
  // as content while the menu is open.
  const { button, popover } = usePopoverButton('menu');
  return (
    <>
      <Tooltip content={popover.open ? null : label} placement="bottom">
        <IconButton {...icon} {...button} size="sm" label={label} />
      </Tooltip>
      <DropdownMenu {...popover} align="end" gap={4} items={items} />
    </>
  );
}

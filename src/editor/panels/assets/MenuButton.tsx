import { type ReactNode, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Tooltip } from '@/kit/overlays/Tooltip';

interface MenuButtonProps {
  /** Its name and its tooltip. */
  label: string;
  items: readonly MenuItem[];
  active?: boolean;
  disabled?: boolean;
  children: ReactNode;
}

/** An icon in a panel's header that opens a menu. */
export function MenuButton({ label, items, ...button }: MenuButtonProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Tooltip content={isOpen ? null : label} placement="bottom">
        <IconButton
          {...button}
          ref={setAnchor}
          size="sm"
          label={label}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
      </Tooltip>
      <DropdownMenu
        open={isOpen}
        anchorEl={anchor}
        align="end"
        gap={4}
        items={items}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

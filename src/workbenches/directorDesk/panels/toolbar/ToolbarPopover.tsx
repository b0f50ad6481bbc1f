import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Popover } from '@/kit/overlays/Popover';
import { ToolbarButton } from './ToolbarButton';

interface OpenerProps {
  icon: LucideIcon;
  label: string;
  tooltip?: string;
}

/** A button of the toolbar that opens a menu above it. */
export function ToolbarMenu({ items, ...button }: OpenerProps & { items: readonly MenuItem[] }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <ToolbarButton
        ref={setAnchor}
        {...button}
        tooltip={open ? '' : button.tooltip}
        pressed={open}
        onClick={() => setOpen(!open)}
      />
      <DropdownMenu
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        placement="top"
        align="center"
        aria-label={button.label}
        items={items}
      />
    </>
  );
}

interface ToolbarPanelProps extends OpenerProps {
  className?: string;
  children(close: () => void): ReactNode;
}

/** A button of the toolbar that opens a panel above it. */
export function ToolbarPanel({ className, children, ...button }: ToolbarPanelProps) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <ToolbarButton
        ref={setAnchor}
        {...button}
        tooltip={open ? '' : button.tooltip}
        pressed={open}
        onClick={() => setOpen(!open)}
      />
      <Popover
        open={open}
        onClose={close}
        anchorEl={anchor}
        placement="top"
        align="center"
        className="cx-panel"
      >
        <div role="dialog" aria-label={button.label} className={className}>
          {children(close)}
        </div>
      </Popover>
    </>
  );
}

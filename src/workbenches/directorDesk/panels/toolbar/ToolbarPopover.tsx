import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Popover, type PopoverProps } from '@/kit/overlays/Popover';
import { ToolbarButton } from './ToolbarButton';

interface OpenerProps {
  icon: LucideIcon;
  label: string;
  tooltip?: string;
}

interface ToolbarOpenerProps extends OpenerProps {
  children(popover: Omit<PopoverProps, 'children'>): ReactNode;
}

/** A button of the toolbar, and what it opens above it. */
function ToolbarOpener({ children, ...button }: ToolbarOpenerProps) {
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
      {children({
        open,
        onClose: () => setOpen(false),
        anchorEl: anchor,
        placement: 'top',
        align: 'center',
      })}
    </>
  );
}

export const ToolbarMenu = ({ items, ...button }: OpenerProps & { items: readonly MenuItem[] }) => (
  <ToolbarOpener {...button}>
    {popover => <DropdownMenu {...popover} aria-label={button.label} items={items} />}
  </ToolbarOpener>
);

interface ToolbarPanelProps extends OpenerProps {
  className?: string;
  children(close: () => void): ReactNode;
}

export const ToolbarPanel = ({ className, children, ...button }: ToolbarPanelProps) => (
  <ToolbarOpener {...button}>
    {popover => (
      <Popover {...popover} className="cx-panel">
        <div role="dialog" aria-label={button.label} className={className}>
          {children(popover.onClose)}
        </div>
      </Popover>
    )}
  </ToolbarOpener>
);

import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Popover, type PopoverProps } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { ToolbarButton } from './ToolbarButton';

interface OpenerProps {
  icon: LucideIcon;
  label: string;
  tooltip?: string;
}

interface ToolbarOpenerProps extends OpenerProps {
  children(popover: Omit<PopoverProps, 'children'>): ReactNode;
}

/** A toolbar button with the panel that it opens above itself. */
function ToolbarOpener({ children, ...face }: ToolbarOpenerProps) {
  const { button, popover } = usePopoverButton('dialog');
  return (
    <>
      <ToolbarButton
        {...face}
        ref={button.ref}
        tooltip={popover.open ? '' : face.tooltip}
        pressed={popover.open}
        onClick={button.onClick}
      />
      {children({ ...popover, placement: 'top', align: 'center' })}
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

/*
 * Renders a toolbar button together with whatever its render prop returns for the menu. The
 * component owns the open state and the anchor element, and hands both over with a way to close.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { PopoverProps } from '@/kit/overlays/Popover';
import styles from './toolbar.module.css';

interface ToolbarMenuProps {
  /** Left out where the bar is narrow. */
  name: string;
  value: string;
  label: string;
  title?: string;
  /**
   * Called on every render, closed or not, so the result has to heed `open`.
   */
  children(popover: Pick<PopoverProps, 'open' | 'onClose' | 'anchorEl' | 'align'>): ReactNode;
}

/** A button that shows a setting and opens its choices. */
export function ToolbarMenu({ name, value, label, title = label, children }: ToolbarMenuProps) {
  // State rather than a ref: setting it renders again, which gives the children the button after a
  // first pass with null.
  const [anchorEl, setAnchorEl] = useState<HTMLElement | null>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        ref={setAnchorEl}
        type="button"
        className={styles.trigger}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        title={title}
        onClick={() => setOpen(!open)}
      >
        <span className={styles.name}>{name}</span>
        {value}
        <ChevronDown size={12} aria-hidden />
      </button>
      {children({ open, onClose: () => setOpen(false), anchorEl, align: 'end' })}
    </>
  );
}

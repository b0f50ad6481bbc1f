import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { PopoverAnchor } from '../ChatPopover';
import styles from './header.module.css';

interface HeaderMenuProps {
  label: string;
  title: string;
  /** What the button shows. */
  face: ReactNode;
  className?: string;
  /** Draws the popover. */
  children(anchor: PopoverAnchor): ReactNode;
}

/** A button of the header that opens a popover. */
export function HeaderMenu({ label, title, face, className = '', children }: HeaderMenuProps) {
  const [anchorEl, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        ref={setAnchor}
        type="button"
        className={`${styles.menu} ${className}`}
        aria-label={label}
        title={title}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {face}
        <ChevronDown size={12} aria-hidden />
      </button>
      {children({ open, anchorEl, onClose: () => setOpen(false) })}
    </>
  );
}

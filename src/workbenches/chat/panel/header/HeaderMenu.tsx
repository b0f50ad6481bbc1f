import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import type { PopoverAnchor } from '../ChatPopover';
import styles from './header.module.css';

interface HeaderMenuProps {
  label: string;
  title: string;
  /** The button's content. */
  face: ReactNode;
  className?: string;
  /** Draws the popover. */
  children(anchor: PopoverAnchor): ReactNode;
}

/** A button of the header that opens a popover. */
export function HeaderMenu({ label, title, face, className = '', children }: HeaderMenuProps) {
  const { button, popover } = usePopoverButton('dialog');
  return (
    <>
      <button
        {...button}
        type="button"
        className={`${styles.menu} ${className}`}
        aria-label={label}
        title={title}
      >
        {face}
        <ChevronDown size={12} aria-hidden />
      </button>
      {children(popover)}
    </>
  );
}

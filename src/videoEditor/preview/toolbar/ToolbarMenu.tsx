/*
 * Joins a trigger button to a popover that the caller renders. usePopoverButton supplies both
 * halves: its button props go on the trigger, its popover props to the children function, with the
 * alignment fixed to the end.
 */
import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import type { PopoverProps } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import styles from './toolbar.module.css';

interface ToolbarMenuProps {
  /** Left out where the bar is narrow. */
  name: string;
  value: string;
  label: string;
  /**
   * Falls back to the label.
   */
  title?: string;
  children(popover: Pick<PopoverProps, 'open' | 'onClose' | 'anchorEl' | 'align'>): ReactNode;
}

/** A button that shows a setting and opens its choices. */
export function ToolbarMenu({ name, value, label, title = label, children }: ToolbarMenuProps) {
  const { button, popover } = usePopoverButton('menu');
  return (
    <>
      <button {...button} type="button" className={styles.trigger} aria-label={label} title={title}>
        <span className={styles.name}>{name}</span>
        {value}
        <ChevronDown size={12} aria-hidden />
      </button>
      {children({ ...popover, align: 'end' })}
    </>
  );
}

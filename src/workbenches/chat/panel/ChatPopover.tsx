import type { ReactNode } from 'react';
import { Popover, type PopoverProps } from '@/kit/overlays/Popover';
import { zLayers } from '@/kit/zLayers';
import styles from './popover.module.css';

/** The props that all popovers of the chat share. */
export interface PopoverAnchor {
  open: boolean;
  onClose(): void;
  anchorEl: Element | null;
}

interface ChatPopoverProps extends PopoverAnchor, Pick<PopoverProps, 'placement' | 'align'> {
  label: string;
  children: ReactNode;
}

/** A popover over the chat's drawer. */
export function ChatPopover({ label, children, ...popover }: ChatPopoverProps) {
  return (
    <Popover {...popover} gap={6} zIndex={zLayers.DRAWER + 1}>
      <div role="dialog" aria-label={label} className={`cx-panel ${styles.panel}`}>
        {children}
      </div>
    </Popover>
  );
}

import type { KeyboardEvent, ReactNode } from 'react';
import styles from './widgets.module.css';

interface HubRowProps {
  urgent?: boolean;
  /** Makes the whole row a button; it may still hold others. */
  onOpen?(): void;
  openLabel?: string;
  children: ReactNode;
}

export function HubRow({ urgent, onOpen, openLabel, children }: HubRowProps) {
  function openByKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
    event.preventDefault();
    onOpen?.();
  }
  const asButton = onOpen && {
    role: 'button',
    tabIndex: 0,
    'aria-label': openLabel,
    onClick: onOpen,
    onKeyDown: openByKey,
  };
  return (
    <div className={styles.row} data-urgent={urgent} {...asButton}>
      {children}
    </div>
  );
}

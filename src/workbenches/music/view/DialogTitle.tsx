/*
 * Sets an icon before a dialog's title; screen readers skip the icon and read the text.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './view.module.css';

export const DialogTitle = ({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <span className={`cx-row ${styles.dialogTitle}`}>
    <Icon size={16} aria-hidden />
    <span>{children}</span>
  </span>
);

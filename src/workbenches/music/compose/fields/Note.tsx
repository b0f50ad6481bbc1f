import { Info } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './fields.module.css';

/** Beside a field. One that stands in the way of an order is a status. */
export const Note = ({ role, children }: { role?: 'status'; children: ReactNode }) => (
  <p role={role} className={styles.note}>
    <Info size={14} aria-hidden />
    <span>{children}</span>
  </p>
);

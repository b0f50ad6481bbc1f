import { Info } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './fields.module.css';

export const Note = ({ children }: { children: ReactNode }) => (
  <p className={styles.note}>
    <Info size={14} aria-hidden />
    <span>{children}</span>
  </p>
);

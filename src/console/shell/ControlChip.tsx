import type { ComponentProps, ReactNode } from 'react';
import styles from './controls.module.css';

/**
 * A control of the console's row: an icon, a `span` that is cut when room is short, and perhaps a chevron marked
 * `data-chevron`, which turns while `aria-expanded`.
 */
export function ControlChip({ className = '', ...button }: ComponentProps<'button'>) {
  return <button {...button} type="button" className={`${styles.chip} ${className}`} />;
}

/** Controls that belong together. A divider parts them from those before, unless they begin a row of their own. */
export const ControlGroup = ({ children }: { children: ReactNode }) => (
  <div className={styles.group}>{children}</div>
);

export const ControlDivider = () => <span className={styles.divider} />;

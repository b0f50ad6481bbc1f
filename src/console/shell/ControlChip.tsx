import type { ComponentProps } from 'react';
import styles from './controls.module.css';

/**
 * A control of the console's row: an icon, a `span` that is cut when room is short, and perhaps a chevron marked
 * `data-chevron`, which turns while `aria-expanded`.
 */
export function ControlChip({ className = '', ...button }: ComponentProps<'button'>) {
  return <button {...button} type="button" className={`${styles.chip} ${className}`} />;
}

export const ControlDivider = () => <span className={styles.divider} />;

import type { ReactNode } from 'react';
import styles from './page.module.css';

/** A message that fills the page while the editor can't. */
export function PageMessage({ isFailure = false, children }: { isFailure?: boolean; children: ReactNode }) {
  return (
    <div role={isFailure ? 'alert' : 'status'} className={styles.message}>
      {children}
    </div>
  );
}

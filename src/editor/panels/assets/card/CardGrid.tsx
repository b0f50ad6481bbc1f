import type { ReactNode } from 'react';
import styles from './assetCard.module.css';

/** As many columns of at least `minWidth` as fit; they share the rest. */
export function CardGrid({ minWidth = '96px', children }: { minWidth?: string; children: ReactNode }) {
  const gridTemplateColumns = `repeat(auto-fill, minmax(min(${minWidth}, 100%), 1fr))`;
  return (
    <div className={styles.grid} style={{ gridTemplateColumns }}>
      {children}
    </div>
  );
}

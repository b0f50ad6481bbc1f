import type { ReactNode } from 'react';
import styles from './rail.module.css';

interface RailPanelFrame {
  label: string;
  /** Takes the place of the label at the top. */
  head?: ReactNode;
  /** Buttons at the end of the head. */
  actions?: ReactNode;
  children: ReactNode;
}

/** The frame of a rail's popover that is more than a menu. */
export function RailPanel({ label, head, actions, children }: RailPanelFrame) {
  return (
    <section aria-label={label} className={`cx-panel ${styles.panel}`}>
      <header>
        {head ?? <h2>{label}</h2>}
        <span className={styles.space} />
        {actions}
      </header>
      {children}
    </section>
  );
}

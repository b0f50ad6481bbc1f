import type { ReactNode } from 'react';
import styles from './widgets.module.css';

interface HubCardProps {
  label: string;
  tooltip?: string;
  /** Under the figure. */
  note?: ReactNode;
  /** Beside the label. */
  action?: ReactNode;
  children: ReactNode;
}

/** One figure with its name. */
export function HubCard({ label, tooltip, note, action, children }: HubCardProps) {
  return (
    <section aria-label={label} className={styles.card}>
      <header>
        <span title={tooltip}>{label}</span>
        {action}
      </header>
      <strong>{children}</strong>
      <small>{note}</small>
    </section>
  );
}

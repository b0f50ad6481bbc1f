import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Spinner } from '@/kit/status/Loading';
import styles from './panel.module.css';

export interface CornerAction {
  label: string;
  /** The tooltip, where it says more than the label. */
  title?: string;
  icon: LucideIcon;
  busy?: boolean;
  onClick(): void;
}

interface CornerActionsProps {
  actions: readonly (CornerAction | false | undefined)[];
  /** Puts the buttons on the host's upper edge, where the host is too small to hold them. */
  raised?: boolean;
  children: ReactNode;
}

/** Small buttons at the upper right corner of a card or a chip, while that is hovered or holds the focus. */
export function CornerActions({ actions, raised, children }: CornerActionsProps) {
  const shown = actions.flatMap(action => action || []);
  return (
    <div className={styles.cornerHost}>
      {children}
      {shown.length > 0 && (
        <span className={styles.corner} data-raised={raised || undefined}>
          {shown.map(({ label, title = label, icon: Icon, busy, onClick }) => (
            <button
              key={label}
              type="button"
              aria-label={label}
              title={title}
              disabled={busy}
              onClick={onClick}
            >
              {busy ? <Spinner size={12} /> : <Icon size={12} aria-hidden />}
            </button>
          ))}
        </span>
      )}
    </div>
  );
}

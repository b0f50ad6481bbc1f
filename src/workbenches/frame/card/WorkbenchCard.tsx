import { ArrowRight, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import styles from './card.module.css';

interface WorkbenchCardProps {
  icon: LucideIcon;
  /** The workbench's name. */
  name: string;
  /** The state of the work. */
  state: { tone: string; text: ReactNode };
  onOpen(): void;
  children: ReactNode;
}

/** The body of a node with a workbench: its name and state. A double click opens the workbench. */
export function WorkbenchCard({ icon: Icon, name, state, onOpen, children }: WorkbenchCardProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button that opens it does the same
    <div className={styles.card} onDoubleClick={onOpen}>
      <header>
        <span className={styles.badge}>
          <Icon size={12} aria-hidden />
          {name}
        </span>
        <span className={styles.state} data-tone={state.tone}>
          {state.text}
        </span>
      </header>
      {children}
    </div>
  );
}

/** Opens a workbench from its node. */
export const OpenWorkbenchButton = ({ onOpen }: { onOpen(): void }) => (
  <Button size="sm" className="nodrag" iconRight={<ArrowRight />} onClick={onOpen}>
    打开
  </Button>
);

import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { closeNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './panel.module.css';

interface ToolCardProps {
  title: string;
  /** The controls beside the title, such as the model. */
  head?: ReactNode;
  /** Tells where the result will appear. */
  hint: string;
  /** The price and the buttons. */
  actions: ReactNode;
  children: ReactNode;
}

/** The frame of a tool under its picture. */
export function ToolCard({ title, head, hint, actions, children }: ToolCardProps) {
  return (
    <section
      aria-label={title}
      tabIndex={-1}
      className={styles.card}
      data-workbench-history-root="true"
      data-no-zoom
      onPaste={event => event.stopPropagation()}
    >
      <header>
        <h3>{title}</h3>
        {head}
        <IconButton label="关闭" size="sm" title="关闭" className={styles.close} onClick={closeNodeTool}>
          <X size={14} />
        </IconButton>
      </header>
      <div className={styles.body}>{children}</div>
      <footer>
        <p>{hint}</p>
        {actions}
      </footer>
    </section>
  );
}

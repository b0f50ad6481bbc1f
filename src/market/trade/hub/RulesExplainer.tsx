/*
 * Shows a summary as a button that toggles the full text below it. The state starts closed and
 * lives here, and aria-expanded tells it to screen readers; while closed, the text isn't rendered
 * at all.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import styles from './hub.module.css';

/** Rules in one line, which unfolds. */
export function RulesExplainer({ summary, children }: { summary: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <div className={styles.rules}>
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {isOpen ? <ChevronDown /> : <ChevronRight />}
        <span>{summary}</span>
        <small>{isOpen ? '收起' : '查看规则说明'}</small>
      </button>
      {isOpen && <p>{children}</p>}
    </div>
  );
}

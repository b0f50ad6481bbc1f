import type { ReactNode } from 'react';
import { DotMatrixCanvas } from '@/canvas/nodes/body/loading/DotMatrixCanvas';
import { Button } from '@/kit/controls/Button';
import { useSecondsSince } from '@/kit/useSecondsSince';
import { elapsedLabel } from '../logic/times';
import styles from './editor.module.css';
import type { TaskMark } from './useTaskMarks';

const matrixPadding = [8, 10, 8, 10] as const;

function Running({ since, badge }: { since: number; badge: string }) {
  const seconds = useSecondsSince(since);
  return (
    <div role="status" className={styles.running}>
      <DotMatrixCanvas cols={20} rows={4} padding={matrixPadding} className={styles.matrix} />
      <span>REC {elapsedLabel(seconds)}</span>
      <span>{badge}</span>
    </div>
  );
}

interface TaskCardProps {
  name: string;
  /** Where the task runs: in the cloud or on this machine. */
  place: string;
  placeTitle?: string;
  /** Stands on the card while its task runs. */
  badge: string;
  summary: string;
  note: string;
  mark?: TaskMark;
  onRun(): void;
  children?: ReactNode;
}

export function TaskCard({ name, place, placeTitle, badge, summary, note, ...task }: TaskCardProps) {
  const { mark = {}, onRun, children } = task;
  return (
    <section aria-label={name} className={`cx-frame ${styles.card}`} data-flash={mark.flash}>
      <header>
        <h4>{name}</h4>
        <small title={placeTitle}>{place}</small>
      </header>
      <p className={styles.summary}>{summary}</p>
      {children}
      <p>{note}</p>
      {mark.startedAt && <Running since={mark.startedAt} badge={badge} />}
      <Button size="sm" variant="secondary" disabled={mark.startedAt !== undefined} onClick={onRun}>
        运行
      </Button>
    </section>
  );
}

import { Button } from '@/kit/controls/Button';
import { useOrderNote } from '@/orders/notes';
import type { KouboStageName } from '../../../koubo/records';
import { videoJobRunner } from '../jobs/services';
import styles from './maker.module.css';

/** Says what a running stage waits for, and offers the way out: another account may never come back. */
export function RunningNote({ id, stage }: { id: string; stage: KouboStageName }) {
  const waitsFor = useOrderNote({ id, part: stage });
  return (
    <span className={styles.row}>
      <Button variant="secondary" onClick={() => videoJobRunner.cancel(id, stage)}>
        停止
      </Button>
      {waitsFor && <small>{waitsFor}</small>}
    </span>
  );
}

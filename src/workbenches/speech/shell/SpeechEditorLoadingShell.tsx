import { Skeleton } from '@/kit/status/Loading';
import styles from './shell.module.css';

const cells = Array.from({ length: 12 }, (_, index) => index);

/** Stands where a page is going to be. */
export function SpeechEditorLoadingShell() {
  return (
    <div aria-busy className={styles.loading}>
      <Skeleton width={220} height={28} />
      <Skeleton height={32} />
      <Skeleton width={96} height={16} />
      <div className={styles.cells}>
        {cells.map(cell => (
          <Skeleton key={cell} height={50} />
        ))}
      </div>
    </div>
  );
}

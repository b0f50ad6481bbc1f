import { Banner } from '@/kit/status/Banner';
import { bringIntoView } from '../../ui/onMount';
import styles from './captions.module.css';
import type { CaptionTaskState } from './captionTasks';

/** How the last run ended. In a low panel it would lie below the buttons, out of sight. */
export function CaptionTaskStatus({ state: { error, warnings = [] } }: { state: CaptionTaskState }) {
  if (!error && warnings.length === 0) return null;
  return (
    <div ref={bringIntoView} className={styles.outcome}>
      <Banner variant={error ? 'err' : 'warn'} className={styles.status}>
        {error ?? (
          <ul>
            {warnings.map(warning => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
      </Banner>
    </div>
  );
}

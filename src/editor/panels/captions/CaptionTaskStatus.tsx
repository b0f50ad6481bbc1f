import { Banner } from '@/kit/status/Banner';
import styles from './captions.module.css';
import type { CaptionTaskState } from './captionTasks';

/** In a low panel it lies below the buttons, out of sight. */
const bringIntoView = (box: HTMLElement | null) => void box?.scrollIntoView({ block: 'nearest' });

/** How the last run ended. */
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

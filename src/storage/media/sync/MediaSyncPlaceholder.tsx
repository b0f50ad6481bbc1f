import { CloudDownload, CloudOff } from 'lucide-react';
import styles from './placeholder.module.css';
import { type MediaSyncState, mediaSyncLabels } from './syncState';

/** Stands where a medium would, and says why it isn't here. */
export function MediaSyncPlaceholder({ state }: { state: MediaSyncState }) {
  return (
    <div className={styles.placeholder} data-media-state={state}>
      {state === 'pending' ? <CloudDownload size={20} /> : <CloudOff size={20} />}
      {mediaSyncLabels[state]}
    </div>
  );
}

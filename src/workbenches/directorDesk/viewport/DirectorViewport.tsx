import { ViewportCanvas } from './ViewportCanvas';
import styles from './viewport.module.css';

/** The scene in 3D, with all that lies over it. */
export function DirectorViewport() {
  return (
    <div className={styles.viewport}>
      <ViewportCanvas />
    </div>
  );
}

import type { Rect } from '../../geometry/points';
import styles from './selection.module.css';

/** The rubber band, inside its positioned container. */
export function MarqueeBox({ box }: { box: { bounds: Rect } | null }) {
  return box && <div className={styles.marquee} style={box.bounds} />;
}

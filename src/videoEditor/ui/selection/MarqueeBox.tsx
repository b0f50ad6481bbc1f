import styles from './selection.module.css';
import type { MarqueeBounds } from './useMarqueeSelection';

/** The rubber band, inside its positioned container. */
export function MarqueeBox({ box }: { box: { bounds: MarqueeBounds } | null }) {
  return box && <div className={styles.marquee} style={box.bounds} />;
}

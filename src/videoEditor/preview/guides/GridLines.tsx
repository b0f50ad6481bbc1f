/*
 * Draws the inner dividing lines of a grid as spans placed by percentage.
 */
import styles from './guides.module.css';
import type { GridConfig } from './records';

/**
 * A count of 4 gives 25%, 50% and 75%. A count of 1 gives no line.
 */
const dividersOf = (count: number) =>
  Array.from({ length: count - 1 }, (_, index) => `${((index + 1) / count) * 100}%`);

export function GridLines({ rows, cols, color }: GridConfig & { color: string }) {
  return (
    <span className="cx-fill" style={{ color }}>
      {dividersOf(cols).map(left => (
        <span key={`column ${left}`} className={styles.column} style={{ left }} />
      ))}
      {dividersOf(rows).map(top => (
        <span key={`row ${top}`} className={styles.row} style={{ top }} />
      ))}
    </span>
  );
}

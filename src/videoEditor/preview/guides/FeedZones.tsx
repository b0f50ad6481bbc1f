import type { Size } from '../../geometry/points';
import styles from './guides.module.css';

const PHONE = { width: 1080, height: 1920 };

/** The part of an upright film that a feed's tabs, buttons and caption leave free. */
const FREE_AREA = 'M60 160H1020V760H920V1500H60Z';

/** Shades what a short-video feed covers. On a wider picture the phone stands in the middle. */
export function FeedZones({ width, height }: Size) {
  return (
    <svg
      className={styles.zones}
      width={width}
      height={height}
      viewBox={`0 0 ${PHONE.width} ${PHONE.height}`}
      aria-hidden
    >
      <path className={styles.covered} d={`M0 0H${PHONE.width}V${PHONE.height}H0Z${FREE_AREA}`} />
      <path className={styles.free} d={FREE_AREA} />
      {[840, 1000, 1160, 1320, 1480].map(cy => (
        <circle key={cy} cx={1000} cy={cy} r={44} />
      ))}
      <rect x={340} y={64} width={400} height={36} rx={18} />
      <rect x={60} y={1570} width={280} height={36} rx={18} />
      <rect x={60} y={1640} width={760} height={28} rx={14} />
      <rect x={60} y={1695} width={520} height={28} rx={14} />
    </svg>
  );
}

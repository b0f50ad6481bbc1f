import styles from './edges.module.css';

/** From the faint tail to the bright head, in hundredths of the path. */
const lightLayers = [
  { length: 24, width: 2, opacity: 0.3 },
  { length: 12, width: 2.5, opacity: 0.55 },
  { length: 4, width: 3, opacity: 1 },
];
/** Lights run along a path at this distance. */
const lightPeriod = 50;

/** Lights that run along a line, in its direction. */
export function EdgeLight({
  path,
  seconds = 3.75,
  brightness = 1,
}: {
  path: string;
  seconds?: number;
  brightness?: number;
}) {
  return lightLayers.map(({ length, width, opacity }) => (
    <path
      key={length}
      d={path}
      pathLength={100}
      className={styles.light}
      strokeWidth={width}
      strokeOpacity={Math.min(1, opacity * brightness)}
      strokeDasharray={`${length} ${lightPeriod - length}`}
      // A shorter layer runs ahead, so that all heads meet.
      style={{ animationDuration: `${seconds}s`, animationDelay: `${((length - 100) / 100) * seconds}s` }}
    />
  ));
}

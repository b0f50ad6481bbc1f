import styles from './drawer.module.css';

/** The names of parts, such as [副歌], stand out. */
export function LyricsView({ lyrics }: { lyrics: string }) {
  return (
    <div className={styles.text}>
      {lyrics
        .trim()
        .split('\n')
        .map((line, index) => (
          <div key={index} data-part={/^\s*[[【].*[\]】]\s*$/.test(line) || undefined}>
            {line.trim() || '\u00a0'}
          </div>
        ))}
    </div>
  );
}

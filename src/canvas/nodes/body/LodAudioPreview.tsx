import { Play, SkipBack, SkipForward } from 'lucide-react';
import { formatPlayTime, placeholderWaveLevels, waveBarHeight } from '../players/waveBars';
import styles from './audioPreview.module.css';

interface LodAudioPreviewProps {
  /** From 0 to 1; known once the player has read the sound. */
  levels?: readonly number[];
  duration?: number;
  title?: string;
}

const idleLevels = placeholderWaveLevels.map(percent => percent / 100);

/** A drawing of the audio player at rest. */
export function LodAudioPreview({ levels, duration, title }: LodAudioPreviewProps) {
  const known = levels?.length ? levels : undefined;
  return (
    <div className={styles.preview} aria-hidden>
      {title && <span className={styles.title}>{title}</span>}
      <div className={known ? styles.wave : styles.idleWave}>
        {(known ?? idleLevels).map((level, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          <i key={index} className="lod-wavebar" style={{ height: waveBarHeight(level) }} />
        ))}
      </div>
      {known && <i className={styles.playhead} />}
      <footer className={styles.transport}>
        <time>{formatPlayTime(0)}</time>
        <SkipBack size={14} />
        <span className={styles.play}>
          <Play size={14} fill="currentColor" />
        </span>
        <SkipForward size={14} />
        <time>{formatPlayTime(duration)}</time>
      </footer>
    </div>
  );
}

import { Play, SkipBack, SkipForward } from 'lucide-react';
import { formatPlayTime } from '../players/waveBars';
import styles from '../players/waveform.module.css';
import { PlaceholderWave, WaveBars } from '../players/waveViews';

interface LodAudioPreviewProps {
  /** From 0 to 1; known once the player has read the sound. */
  levels?: readonly number[];
  duration?: number;
  title?: string;
}

/** A drawing of the audio player at rest. */
export function LodAudioPreview({ levels, duration, title }: LodAudioPreviewProps) {
  return (
    <div className={styles.player} inert>
      {title && <span className={styles.title}>{title}</span>}
      {levels?.length ? (
        <>
          <div className={styles.wave}>
            <WaveBars levels={levels} />
          </div>
          <i className={styles.playhead} />
        </>
      ) : (
        <PlaceholderWave />
      )}
      <footer className={styles.transport}>
        <time>{formatPlayTime(0)}</time>
        <span className={styles.skip}>
          <SkipBack size={14} />
        </span>
        <span className={styles.play}>
          <Play size={14} fill="currentColor" />
        </span>
        <span className={styles.skip}>
          <SkipForward size={14} />
        </span>
        <time>{formatPlayTime(duration)}</time>
      </footer>
    </div>
  );
}

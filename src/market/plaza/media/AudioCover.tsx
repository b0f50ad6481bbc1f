import { Pause, Play } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { durationLabel } from '@/common/durationLabel';
import { blurAfterPointerClick } from './blurAfterPointerClick';
import styles from './media.module.css';
import { claimMediaPlayback, releaseMediaPlayback } from './playback';

const bars = [0.4, 0.75, 0.55, 1, 0.65, 0.85, 0.45];

/** A wave of which the first `played` bars are lit. */
export function Wave({ played = 0 }: { played?: number }) {
  return (
    <span className={styles.wave} aria-hidden>
      {bars.map((height, at) => (
        <i key={height} data-lit={at < played} style={{ height: `${height * 100}%` }} />
      ))}
    </span>
  );
}

export function AudioCover({ src, onFail }: { src: string; onFail(): void }) {
  const sound = useRef<HTMLAudioElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [played, setPlayed] = useState(0);
  const [seconds, setSeconds] = useState<number>();
  const length = durationLabel(seconds);
  useEffect(() => {
    const element = sound.current;
    return () => {
      element?.pause();
      if (element) releaseMediaPlayback(element);
    };
  }, []);
  function toggle() {
    const element = sound.current;
    if (!element) return;
    if (!element.paused) return element.pause();
    claimMediaPlayback(element);
    element.play().catch(() => {});
  }
  return (
    <span className={styles.sound}>
      {/* biome-ignore lint/a11y/useMediaCaption: works have no captions. */}
      <audio
        ref={sound}
        src={src}
        preload="metadata"
        onLoadedMetadata={({ currentTarget }) => setSeconds(currentTarget.duration)}
        onTimeUpdate={({ currentTarget: { currentTime, duration } }) =>
          setPlayed(Math.round((currentTime / duration) * bars.length) || 0)
        }
        onPlay={() => setPlaying(true)}
        onPause={({ currentTarget }) => {
          setPlaying(false);
          releaseMediaPlayback(currentTarget);
        }}
        onEnded={() => setPlayed(0)}
        onError={onFail}
      />
      <button
        type="button"
        aria-label={isPlaying ? '暂停' : '播放'}
        onClick={event => {
          event.stopPropagation();
          blurAfterPointerClick(event);
          toggle();
        }}
      >
        {isPlaying ? <Pause /> : <Play />}
      </button>
      <Wave played={played} />
      {length && <span className={styles.length}>{length}</span>}
    </span>
  );
}

/*
 * Plays back the chosen sample with a play button, its file name and its times. The blob becomes
 * an object URL for a hidden audio element, and usePlayback turns that element into the state and
 * the toggle that the button uses.
 */
import { Pause, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { usePlayback, useSoleSound } from '@/canvas/nodes/players/usePlayback';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { IconButton } from '@/kit/controls/IconButton';
import type { CloneSource } from './cloneSource';
import styles from './sample.module.css';

function useObjectUrl(blob: Blob): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    // Each blob gets its own URL, revoked when the blob changes or the player unmounts; otherwise
    // the browser would keep the data alive. The first render has no URL yet.
    const made = URL.createObjectURL(blob);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [blob]);
  return url;
}

/** The sample, to listen to. */
export function CloneSourcePlayer({ source }: { source: CloneSource }) {
  // State instead of a ref: setting it renders again, so the hooks receive the element once it is
  // mounted.
  const [element, setElement] = useState<HTMLAudioElement | null>(null);
  const { isPlaying, time, duration, toggle } = usePlayback(element, source.duration);
  useSoleSound(element);
  return (
    <div className={styles.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: the user's own voice has none */}
      <audio
        ref={setElement}
        src={useObjectUrl(source.blob)}
        preload="metadata"
        onEnded={({ currentTarget }) => {
          // Rewinds, so that the next play starts from the beginning.
          currentTarget.currentTime = 0;
        }}
      />
      <IconButton label={isPlaying ? '暂停' : '播放'} onClick={toggle}>
        {isPlaying ? <Pause /> : <Play />}
      </IconButton>
      <span className={styles.fileName} title={source.fileName}>
        {source.fileName}
      </span>
      <span className={styles.time}>
        {formatPlayTime(time)} / {formatPlayTime(duration)}
      </span>
    </div>
  );
}

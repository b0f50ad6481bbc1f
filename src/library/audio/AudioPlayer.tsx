import { Download, Pause, Play, Volume2, VolumeX } from 'lucide-react';
import { type SyntheticEvent, useEffect, useState } from 'react';
import { usePlayback, useSoleSound } from '@/canvas/nodes/players/usePlayback';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { IconButton } from '@/kit/controls/IconButton';
import { SeekLine } from '@/kit/controls/SeekLine';
import { loadWaveformPeaks } from '@/storage/media/playback/waveformPeaks';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import styles from './audioPlayer.module.css';

export interface AudioPlayerProps {
  audioUrl: string;
  autoPlay?: boolean;
  showDownload?: boolean;
  onDownload?(): void;
  /** With these, a button goes from one speed to the next. */
  playbackRates?: readonly number[];
}

/** The small player of lists and workbenches. It wraps where its place is narrow. */
export function AudioPlayer(props: AudioPlayerProps) {
  return <PlayerOfOneSound key={props.audioUrl} {...props} />;
}

/** A recording that was streamed to its file names no length: that is known once it has been decoded. */
function useMeasuredDuration(src: string | undefined) {
  const [isUnknown, setUnknown] = useState(false);
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (!isUnknown || !src) return;
    const measuring = new AbortController();
    loadWaveformPeaks(src, measuring.signal).then(
      ({ duration }) => setSeconds(duration),
      () => {},
    );
    return () => measuring.abort();
  }, [isUnknown, src]);
  const onLoadedMetadata = ({ currentTarget: { duration } }: SyntheticEvent<HTMLAudioElement>) =>
    setUnknown(!(Number.isFinite(duration) && duration > 0));
  return { seconds, onLoadedMetadata };
}

function PlayerOfOneSound({
  audioUrl,
  autoPlay,
  showDownload,
  onDownload,
  playbackRates = [],
}: AudioPlayerProps) {
  const src = useDisplayMediaUrl(audioUrl);
  const [element, setElement] = useState<HTMLAudioElement | null>(null);
  const [{ volume, muted, rate }, setSound] = useState({ volume: 1, muted: false, rate: 1 });
  const { seconds, onLoadedMetadata } = useMeasuredDuration(src);
  const { isPlaying, time, duration, toggle, seek } = usePlayback(element, seconds);
  useSoleSound(element);
  useEffect(() => {
    // Loading a source puts the speed back to the default one.
    if (element) Object.assign(element, { volume, muted, playbackRate: rate, defaultPlaybackRate: rate });
  }, [element, volume, muted, rate]);

  const nextRate = playbackRates[(playbackRates.indexOf(rate) + 1) % playbackRates.length];
  return (
    <div className={styles.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: the user's own sounds have none */}
      <audio
        ref={setElement}
        src={src}
        preload="metadata"
        autoPlay={autoPlay}
        onLoadedMetadata={onLoadedMetadata}
      />
      <IconButton size="sm" label={isPlaying ? '暂停' : '播放'} onClick={toggle}>
        {isPlaying ? <Pause /> : <Play />}
      </IconButton>
      <SeekLine
        aria-label="播放进度"
        className={styles.progress}
        max={duration}
        step="any"
        value={time}
        onChange={({ target }) => seek(target.valueAsNumber)}
      />
      <span>
        {formatPlayTime(time)} / {formatPlayTime(duration)}
      </span>
      <span className={styles.volume}>
        <IconButton
          size="sm"
          label={muted ? '取消静音' : '静音'}
          onClick={() => setSound({ volume, rate, muted: !muted })}
        >
          {muted ? <VolumeX /> : <Volume2 />}
        </IconButton>
        <SeekLine
          aria-label="音量"
          max={1}
          step={0.1}
          value={muted ? 0 : volume}
          onChange={({ target: { valueAsNumber } }) =>
            setSound({ volume: valueAsNumber || volume, muted: !valueAsNumber, rate })
          }
        />
      </span>
      {nextRate && (
        <IconButton
          size="sm"
          label={`播放倍速 ${rate}x`}
          title="播放倍速"
          className={styles.rate}
          onClick={() => setSound({ volume, muted, rate: nextRate })}
        >
          {rate}x
        </IconButton>
      )}
      {showDownload && onDownload && (
        <IconButton size="sm" label="下载" title="下载" onClick={onDownload}>
          <Download />
        </IconButton>
      )}
    </div>
  );
}

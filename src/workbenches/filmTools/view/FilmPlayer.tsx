import { Pause, Play, Volume2, VolumeX } from 'lucide-react';
import { type RefCallback, useEffect, useRef, useState } from 'react';
import { DotMatrixCanvas } from '@/canvas/nodes/body/loading/DotMatrixCanvas';
import { usePlayback, useSoleSound } from '@/canvas/nodes/players/usePlayback';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SeekLine } from '@/kit/controls/SeekLine';
import type { useFilmSource } from '@/storage/media/playback/useFilmSource';
import type { FilmClock } from '../film/filmClock';
import { ShownTime } from '../film/ShownTime';
import { formatViewTime, percentOf } from '../logic/times';
import styles from './editor.module.css';

const matrixPadding = [8, 10, 8, 10] as const;

interface FilmPlayerProps {
  source: ReturnType<typeof useFilmSource>;
  video: HTMLVideoElement | null;
  setVideo: RefCallback<HTMLVideoElement>;
  clock: FilmClock | undefined;
  fps: number;
  duration: number;
  /** Whether there is no picture yet. */
  isWaiting: boolean;
}

/** The player's time is written to the page with every frame; only playing, pausing and the sound draw it anew. */
export function FilmPlayer({ source, video, setVideo, clock, fps, duration, isWaiting }: FilmPlayerProps) {
  const playback = usePlayback(video, duration);
  useSoleSound(video);
  const [hiddenError, setHiddenError] = useState<string>();
  const bar = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const write = (time: number) => {
      if (!bar.current) return;
      bar.current.valueAsNumber = time;
      bar.current.style.setProperty('--played', `${percentOf(time, duration)}%`);
    };
    write(clock?.time() ?? 0);
    return clock?.subscribe(write);
  }, [clock, duration]);

  return (
    <section aria-label="播放器" className={styles.player}>
      <div className={styles.picture}>
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own film has none */}
        <video
          key={source.attempt}
          ref={setVideo}
          src={source.effectiveSrc}
          playsInline
          preload="auto"
          onClick={playback.toggle}
          onError={source.handleError}
        />
        <ShownTime clock={clock} format={formatViewTime} className={styles.timecode} />
        {isWaiting && !source.error && (
          <div role="status" className={styles.buffering}>
            <DotMatrixCanvas cols={28} rows={8} padding={matrixPadding} className={styles.matrix} />
            视频加载中…
          </div>
        )}
        {source.error && source.error !== hiddenError && (
          <div role="alert" className={styles.failure}>
            <h4>视频加载失败</h4>
            <p>读取源文件失败：{source.error}</p>
            <Button
              size="sm"
              variant="primary"
              onClick={() => {
                setHiddenError(undefined);
                source.reload();
              }}
            >
              重试
            </Button>
            <Button size="sm" variant="secondary" onClick={() => setHiddenError(source.error)}>
              关闭
            </Button>
          </div>
        )}
      </div>
      <div className="cx-row">
        <IconButton label={playback.isPlaying ? '暂停' : '播放'} onClick={playback.toggle}>
          {playback.isPlaying ? <Pause size={16} /> : <Play size={16} />}
        </IconButton>
        <span className={styles.clock}>
          <ShownTime clock={clock} format={formatViewTime} /> / {formatViewTime(duration)}
        </span>
        <SeekLine
          ref={bar}
          aria-label="播放位置"
          max={duration}
          step={1 / fps}
          defaultValue={0}
          onInput={({ currentTarget }) => void clock?.show(currentTarget.valueAsNumber)}
        />
        <IconButton
          label={playback.isMuted ? '取消静音' : '静音'}
          onClick={() => {
            if (video) video.muted = !video.muted;
          }}
        >
          {playback.isMuted ? <VolumeX size={16} /> : <Volume2 size={16} />}
        </IconButton>
      </div>
    </section>
  );
}

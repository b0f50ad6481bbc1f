import { memo, type PointerEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { downsamplePeaks } from '@/storage/media/playback/waveformPeaks';
import type { Playback } from './usePlayback';
import { placeholderWaveLevels, stripBarCount, waveBarHeight } from './waveBars';
import styles from './waveform.module.css';

interface WaveBarsProps {
  levels: readonly number[];
  playedCount?: number;
}

export const WaveBars = memo(function WaveBars({ levels, playedCount = 0 }: WaveBarsProps) {
  return levels.map((level, index) => (
    <i key={index} data-played={index < playedCount || undefined} style={{ height: waveBarHeight(level) }} />
  ));
});

const idleLevels = placeholderWaveLevels.map(percent => (percent / 100) ** 2);

/** Stands for a sound that hasn't been read. */
export function PlaceholderWave({ isLoading = false }) {
  return (
    <div className={styles.idleWave} data-loading={isLoading || undefined}>
      <WaveBars levels={idleLevels} />
    </div>
  );
}

interface WaveProps {
  peaks: readonly number[] | undefined;
  playback: Playback;
}

/** The bars pass under a playhead in the middle. A drag moves them, a click goes to a bar. */
export function ScrollingWaveform({ peaks, playback }: WaveProps) {
  const { time, duration, played, seek } = playback;
  const levels = useMemo(() => downsamplePeaks(peaks, stripBarCount), [peaks]);
  const strip = useRef<HTMLDivElement>(null);
  const press = useRef<{ x: number; time: number; isDrag: boolean }>(undefined);
  // The strip is measured on screen, so that the bars stay under the pointer at every zoom.
  const extent = () => strip.current?.getBoundingClientRect() ?? { left: 0, width: 1 };

  function start(event: PointerEvent) {
    if (event.button !== 0 || !duration) return;
    event.stopPropagation();
    event.currentTarget.setPointerCapture(event.pointerId);
    press.current = { x: event.clientX, time, isDrag: false };
  }

  function move({ clientX }: PointerEvent) {
    if (!press.current) return;
    const travel = clientX - press.current.x;
    press.current.isDrag ||= Math.abs(travel) > 2;
    if (press.current.isDrag) seek(press.current.time - (travel / extent().width) * duration);
  }

  function end({ type, clientX }: PointerEvent) {
    const { left, width } = extent();
    if (type === 'pointerup' && press.current?.isDrag === false) seek(((clientX - left) / width) * duration);
    press.current = undefined;
  }

  return (
    <>
      <div ref={strip} className={styles.wave} style={{ translate: `${-100 * played}% -50%` }}>
        <WaveBars levels={levels} playedCount={Math.floor(stripBarCount * played)} />
      </div>
      <i className={styles.playhead} />
      <div
        data-no-preview
        className={`nodrag nopan ${styles.band}`}
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
      />
    </>
  );
}

/** The whole sound at once under a moving playhead, for those who lay a range over it. */
export function StaticWaveform({
  peaks,
  playback: { played },
  children,
}: WaveProps & { children?: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(67);
  const levels = useMemo(() => downsamplePeaks(peaks, count), [peaks, count]);
  useEffect(() => {
    const watcher = new ResizeObserver(([entry]) => {
      if (entry) setCount(Math.max(1, Math.floor((entry.contentRect.width + 2) / 4)));
    });
    if (box.current) watcher.observe(box.current);
    return () => watcher.disconnect();
  }, []);
  return (
    <div ref={box} className={styles.staticWave}>
      <WaveBars levels={levels} playedCount={Math.floor(count * played)} />
      <b className={styles.playhead} style={{ top: '50%', left: `${100 * played}%` }} />
      {children}
    </div>
  );
}

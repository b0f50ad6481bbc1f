import { type PointerEvent, useRef } from 'react';
import { useElementSize } from '@/kit/useElementSize';
import type { MediaAsset } from '../../../model/media';
import { clamp } from '../../../model/numbers';
import { type MediaTime, mediaTimeToSeconds, toMediaTime } from '../../../model/time';
import { FilmStrip } from '../../../panels/assets/media/FilmStrip';
import styles from './sourceRange.module.css';
import type { SourceRangeWindow } from './sourceRangeWindow';

const SOURCE_STRIP_HEIGHT = 48;

interface SourceRangeStripProps extends SourceRangeWindow {
  mediaAsset: MediaAsset;
  onStartChange: (start: MediaTime) => void;
}

/** The whole source, with the clip's stretch as a window that slides over it. */
export function SourceRangeStrip({
  mediaAsset,
  sourceDuration,
  span,
  start,
  maxStart,
  onStartChange,
}: SourceRangeStripProps) {
  const drag = useRef<{ clientX: number; start: MediaTime }>(null);
  const [strip, { width }] = useElementSize();
  const scale = sourceDuration > 0 ? width / sourceDuration : 0;
  const frame = { left: start * scale, width: Math.max(2, span * scale) };
  const canMove = scale > 0 && maxStart > 0;
  const fit = (time: number) => toMediaTime({ time: clamp(time, 0, maxStart) });

  function press({ button, clientX, currentTarget, pointerId }: PointerEvent) {
    if (!canMove || button !== 0) return;
    const x = clientX - currentTarget.getBoundingClientRect().left;
    const isInside = x >= frame.left && x <= frame.left + frame.width;
    drag.current = { clientX, start: isInside ? start : fit((x - frame.width / 2) / scale) };
    onStartChange(drag.current.start);
    currentTarget.setPointerCapture(pointerId);
  }

  return (
    <div
      ref={strip}
      className={styles.strip}
      style={{ height: SOURCE_STRIP_HEIGHT }}
      data-source-strip
      data-movable={canMove || undefined}
      onPointerDown={press}
      onPointerMove={({ clientX }) =>
        drag.current && onStartChange(fit(drag.current.start + (clientX - drag.current.clientX) / scale))
      }
      onLostPointerCapture={() => {
        drag.current = null;
      }}
    >
      <FilmStrip item={mediaAsset} seconds={mediaTimeToSeconds({ time: sourceDuration })} />
      <div className={styles.window} style={frame} />
    </div>
  );
}

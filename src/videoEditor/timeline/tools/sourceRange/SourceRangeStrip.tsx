import { type PointerEvent, useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import { useElementSize } from '@/kit/useElementSize';
import { filmstripStore } from '../../../media/video/filmstripStore';
import type { MediaAsset } from '../../../model/media';
import { clamp } from '../../../model/numbers';
import { type MediaTime, mediaTimeToSeconds, toMediaTime } from '../../../model/time';
import styles from './sourceRange.module.css';
import type { SourceRangeWindow } from './sourceRangeWindow';

const SOURCE_STRIP_HEIGHT = 48;

function SourceTiles({ asset, seconds, width }: { asset: MediaAsset; seconds: number; width: number }) {
  const { id: mediaId, type, file, thumbnailUrl } = asset;
  const aspect = asset.width && asset.height ? asset.width / asset.height : 16 / 9;
  const count = Math.max(1, Math.floor(width / Math.max(1, SOURCE_STRIP_HEIGHT * aspect)));
  const times = useMemo(
    () => Array.from({ length: count }, (_, index) => (index * seconds) / count),
    [count, seconds],
  );
  useEffect(() => {
    if (type === 'video') filmstripStore.request({ mediaId, file, times, viewId: 'source-range' });
  }, [type, mediaId, file, times]);
  useSyncExternalStore(filmstripStore.subscribe, filmstripStore.getVersion);
  return filmstripStore.peek({ mediaId, times }).map((frame, index) => {
    const url = frame ?? thumbnailUrl;
    return (
      <div key={times[index]} className={styles.tile} style={{ backgroundImage: url && `url("${url}")` }} />
    );
  });
}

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
      {width > 0 && (
        <SourceTiles
          asset={mediaAsset}
          seconds={mediaTimeToSeconds({ time: sourceDuration })}
          width={width}
        />
      )}
      <div className={styles.window} style={frame} />
    </div>
  );
}

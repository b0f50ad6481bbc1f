import { useEffect, useRef, useSyncExternalStore } from 'react';
import { filmstripStore } from '../../../media/video/filmstripStore';
import type { VideoElement } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { pixelsPerSecondAt, shareOf, timeToPixels } from '../../view/scale';
import type { PixelSpan } from '../../view/TimelineView';
import styles from './blocks.module.css';
import { computeFilmstripTiles } from './filmstripTiles';

export const pictureStyle = (url: string | undefined, tileWidth: number) => ({
  backgroundImage: url && `url("${url}")`,
  backgroundSize: `${tileWidth}px 100%`,
});

interface VideoFilmstripProps {
  element: VideoElement;
  asset: MediaAsset;
  tileWidth: number;
  zoomLevel: number;
  visible: PixelSpan;
}

/** Each time's frame, or until that comes the nearest that was shown: a trim or a zoom would otherwise flash the poster. */
function useNearestFrames(times: number[], frames: (string | null)[]): (string | undefined)[] {
  const shown = useRef<{ time: number; url: string }[]>([]);
  const nearest = times.map((time, place) => {
    const url = frames[place];
    if (url) return { time, url };
    return shown.current.toSorted((a, b) => Math.abs(a.time - time) - Math.abs(b.time - time))[0];
  });
  useEffect(() => {
    shown.current = nearest.filter(frame => frame !== undefined);
  });
  return nearest.map(frame => frame?.url);
}

export function VideoFilmstrip({ element, asset, tileWidth, zoomLevel, visible }: VideoFilmstripProps) {
  const { id: mediaId, file, thumbnailUrl } = asset;
  const elementWidth = timeToPixels(element.duration, zoomLevel);
  const segments = computeFilmstripTiles({
    ...element,
    elementWidth,
    pixelsPerSecond: pixelsPerSecondAt(zoomLevel),
    tileWidth,
    visible,
  });
  const times = segments.map(({ sourceSeconds }) => sourceSeconds);
  const timesKey = times.join();
  const viewId = element.id;

  useEffect(() => {
    if (!timesKey) return;
    filmstripStore.request({ mediaId, file, viewId, times: timesKey.split(',').map(Number) });
  }, [mediaId, file, viewId, timesKey]);
  // Only the arrival of its own frames draws a block anew.
  useSyncExternalStore(
    filmstripStore.subscribe,
    () => filmstripStore.peek({ mediaId, times }).filter(Boolean).length,
  );

  const frames = useNearestFrames(times, filmstripStore.peek({ mediaId, times }));
  return segments.map(({ index, left, width }, place) => (
    <div
      key={index}
      className={styles.tile}
      style={{
        left: shareOf(left, elementWidth),
        width: shareOf(width, elementWidth),
        ...pictureStyle(frames[place] ?? thumbnailUrl, tileWidth),
      }}
    />
  ));
}

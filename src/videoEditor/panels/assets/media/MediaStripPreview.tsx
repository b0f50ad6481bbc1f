import { useCallback, useEffect, useId, useMemo, useState, useSyncExternalStore } from 'react';
import { filmstripStore } from '../../../media/video/filmstripStore';
import type { MediaAsset } from '../../../model/media';
import { AudioPlaceholder, DurationBadge } from './MediaPlaceholder';
import { MediaScrubOverlay } from './MediaScrubOverlay';
import styles from './mediaPreview.module.css';

const backgroundOf = (url: string | undefined) => ({ backgroundImage: url && `url("${url}")` });

const subscribeToFrames = (listener: () => void) => filmstripStore.subscribe(listener);

function FilmStrip({ item }: { item: MediaAsset }) {
  const { id: mediaId, file, width, height, duration = 0, thumbnailUrl } = item;
  const aspect = width && height ? width / height : 16 / 9;
  const viewId = useId();
  const [tileCount, setTileCount] = useState(0);

  const measure = useCallback(
    (strip: HTMLElement | null) => {
      if (!strip) return;
      const observer = new ResizeObserver(() => {
        const tileWidth = Math.max(1, strip.clientHeight * aspect);
        setTileCount(Math.max(1, Math.floor(strip.clientWidth / tileWidth)));
      });
      observer.observe(strip);
      return () => observer.disconnect();
    },
    [aspect],
  );

  const times = useMemo(
    () => Array.from({ length: tileCount }, (_, tile) => (tile * duration) / tileCount),
    [tileCount, duration],
  );
  useEffect(() => {
    if (times.length > 0) filmstripStore.request({ mediaId, file, times, viewId });
  }, [mediaId, file, times, viewId]);
  useSyncExternalStore(subscribeToFrames, () => filmstripStore.getVersion());

  return (
    <div ref={measure} className={styles.film}>
      {filmstripStore.peek({ mediaId, times }).map((frame, tile) => (
        <div key={tile} style={backgroundOf(frame ?? thumbnailUrl)} />
      ))}
    </div>
  );
}

export function MediaStripPreview({ item }: { item: MediaAsset }) {
  if (item.type === 'audio') return <AudioPlaceholder duration={item.duration} />;
  if (item.type === 'image')
    return <div className={styles.repeated} style={backgroundOf(item.thumbnailUrl ?? item.url)} />;
  return (
    <>
      <FilmStrip item={item} />
      <DurationBadge duration={item.duration} />
      <MediaScrubOverlay assetId={item.id} />
    </>
  );
}

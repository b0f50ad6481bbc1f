/*
 * Fills a strip with frames taken at even steps through a film. The measured size of the strip
 * gives the number of tiles, that number gives the times, and the times are requested from the
 * shared filmstrip store. When the store reports a new version, the strip renders again and picks
 * up the frames that have arrived; the thumbnail stands in for the others.
 */
import { useCallback, useEffect, useId, useMemo, useState, useSyncExternalStore } from 'react';
import { filmstripStore } from '../../../media/video/filmstripStore';
import type { MediaAsset } from '../../../model/media';
import styles from './mediaPreview.module.css';

export const backgroundOf = (url: string | undefined) => ({ backgroundImage: url && `url("${url}")` });

/** Fills the positioned box around it with the film's pictures, as many as there is room for. */
export function FilmStrip({ item, seconds = item.duration ?? 0 }: { item: MediaAsset; seconds?: number }) {
  const { id: mediaId, type, file, width, height, thumbnailUrl } = item;
  // A missing or zero side falls back to 16:9.
  const aspect = width && height ? width / height : 16 / 9;
  const viewId = useId();
  const [tileCount, setTileCount] = useState(0);

  const measure = useCallback(
    (strip: HTMLElement | null) => {
      if (!strip) return;
      const observer = new ResizeObserver(() => {
        // A strip 36 high at 16:9 has tiles 64 wide, so a width of 300 holds 4. The lower bound of
        // 1 prevents a division by zero while the strip has no height.
        const tileWidth = Math.max(1, strip.clientHeight * aspect);
        setTileCount(Math.max(1, Math.floor(strip.clientWidth / tileWidth)));
      });
      observer.observe(strip);
      return () => observer.disconnect();
    },
    [aspect],
  );

  // Each tile shows the start of its share: 4 tiles over 10 seconds give 0, 2.5, 5 and 7.5. The
  // memo keeps the array the same between renders, so that a new store version doesn't trigger
  // another request.
  const times = useMemo(
    () => Array.from({ length: tileCount }, (_, tile) => (tile * seconds) / tileCount),
    [tileCount, seconds],
  );
  useEffect(() => {
    if (type === 'video' && times.length > 0) filmstripStore.request({ mediaId, file, times, viewId });
  }, [type, mediaId, file, times, viewId]);
  useSyncExternalStore(filmstripStore.subscribe, filmstripStore.getVersion);

  return (
    <div ref={measure} className={styles.film}>
      {filmstripStore.peek({ mediaId, times }).map((frame, tile) => (
        <div key={tile} style={backgroundOf(frame ?? thumbnailUrl)} />
      ))}
    </div>
  );
}

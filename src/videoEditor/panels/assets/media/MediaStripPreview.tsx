/*
 * Picks the wide preview of an asset by its type: a placeholder for audio, a repeated picture for
 * an image, and otherwise a film strip with duration badge and scrub overlay.
 */
import type { MediaAsset } from '../../../model/media';
import { backgroundOf, FilmStrip } from './FilmStrip';
import { AudioPlaceholder, DurationBadge } from './MediaPlaceholder';
import { MediaScrubOverlay } from './MediaScrubOverlay';
import styles from './mediaPreview.module.css';

export function MediaStripPreview({ item }: { item: MediaAsset }) {
  if (item.type === 'audio') return <AudioPlaceholder duration={item.duration} />;
  // The full image serves as background when there is no thumbnail; after this line the asset is
  // treated as film.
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

/*
 * Picks the picture for a media card in the grid by the type of the asset. Images and videos show
 * a picture, audio and unknown types a placeholder. A video with a thumbnail also gets its
 * duration and an overlay for scrubbing.
 */
import { FileQuestion, Film } from 'lucide-react';
import { mediaKindLabels } from '@/common/mediaTypes';
import type { MediaAsset } from '../../../model/media';
import { AudioPlaceholder, DurationBadge, MediaPlaceholder } from './MediaPlaceholder';
import { MediaScrubOverlay } from './MediaScrubOverlay';
import styles from './mediaPreview.module.css';

function Picture({ url }: { url: string }) {
  return (
    <img src={url} alt="" loading="lazy" decoding="async" draggable={false} className={styles.picture} />
  );
}

export function MediaGridPreview({ item }: { item: MediaAsset }) {
  const { id, type, url, thumbnailUrl, duration } = item;
  // An image can stand in for its own thumbnail, so the full file is shown where there is none.
  if (type === 'image') return <Picture url={thumbnailUrl ?? url} />;
  if (type === 'audio') return <AudioPlaceholder duration={duration} />;
  if (type !== 'video') return <MediaPlaceholder icon={FileQuestion} label="未知类型" variant="muted" />;
  // A video's own address is no use to an `img`, so without a thumbnail it gets a placeholder, and
  // no scrubbing either.
  if (!thumbnailUrl)
    return <MediaPlaceholder icon={Film} label={mediaKindLabels.video} duration={duration} variant="muted" />;
  return (
    <>
      <Picture url={thumbnailUrl} />
      <DurationBadge duration={duration} />
      <MediaScrubOverlay assetId={id} />
    </>
  );
}

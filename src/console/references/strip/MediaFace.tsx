import { AudioLines, Image, type LucideIcon, Video } from 'lucide-react';
import { useState } from 'react';
import { mediaKindLabels } from '@/common/mediaTypes';
import { showFirstFrame } from '@/storage/media/showFirstFrame';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import type { ByKind, ConsoleReferenceItem } from '../records';
import styles from './thumb.module.css';

export const kindIcons: ByKind<LucideIcon> = { image: Image, video: Video, audio: AudioLines };

export const describeItem = ({ kind, displayName }: ConsoleReferenceItem): string =>
  `${mediaKindLabels[kind]} · ${displayName}`;

/** Fills a thumbnail with a medium's picture, or else with the icon of its kind. */
export function MediaFace({ item }: { item: Pick<ConsoleReferenceItem, 'kind' | 'url' | 'previewUrl'> }) {
  const { kind, url } = item;
  const [failedPoster, setFailedPoster] = useState<string>();
  const previewUrl = item.previewUrl === failedPoster ? url : item.previewUrl;
  const isPicture = kind === 'image' || previewUrl !== url;
  // The other pictures are small already.
  const isWhole = kind === 'image' && previewUrl === url;
  const small = useSmallPicture(isWhole ? url : undefined);
  const other = useDisplayMediaUrl((isPicture || kind === 'video') && !isWhole ? previewUrl : undefined);
  const src = small ?? other;
  const [failedSrc, setFailedSrc] = useState<string>();
  const Icon = kindIcons[kind];
  if (!src || src === failedSrc) {
    return (
      <span className={styles.face} data-waiting={(isPicture && !src) || undefined}>
        <Icon size={18} aria-hidden />
      </span>
    );
  }
  const media = {
    src,
    onError: () => (previewUrl === url ? setFailedSrc(src) : setFailedPoster(previewUrl)),
  };
  return (
    <span className={styles.face}>
      {isPicture ? (
        <img {...media} alt="" loading="lazy" decoding="async" draggable={false} />
      ) : (
        <video {...media} muted preload="metadata" onLoadedMetadata={showFirstFrame} />
      )}
      {kind !== 'image' && <Icon className={styles.kind} aria-hidden />}
    </span>
  );
}

import { AudioLines, FileText, Image, Video } from 'lucide-react';
import { useState } from 'react';
import { showFirstFrame } from '@/storage/media/showFirstFrame';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useFound, useSmallPicture } from '@/storage/media/useSmallPicture';
import { thumbnailManager } from '@/storage/services';
import styles from './picker.module.css';

const findPoster = (url: string) => thumbnailManager.getThumbnail(url);

export function useVideoPoster(url: string | undefined) {
  const poster = useFound(url, findPoster);
  if (poster) return { poster, status: 'ready' } as const;
  return { poster: undefined, status: poster === null ? 'none' : 'loading' } as const;
}

export function AssetImageThumb({ url }: { url: string | undefined }) {
  const src = useSmallPicture(url);
  const [failed, setFailed] = useState<string>();
  if (!src || src === failed) return <Image className={styles.icon} />;
  return <img className={styles.media} src={src} alt="" draggable={false} onError={() => setFailed(src)} />;
}

export function VideoThumb({ url }: { url: string | undefined }) {
  const { poster, status } = useVideoPoster(url);
  const src = useDisplayMediaUrl(status === 'none' ? url : undefined);
  const [failed, setFailed] = useState<string>();
  if (poster) return <img className={styles.media} src={poster} alt="" draggable={false} />;
  if (!src || src === failed) return <Video className={styles.icon} />;
  return (
    <video
      className={styles.media}
      src={src}
      muted
      playsInline
      preload="metadata"
      onLoadedMetadata={showFirstFrame}
      onError={() => setFailed(src)}
    />
  );
}

const pictureAddress = /^data:image\/|\.(png|jpe?g|webp|avif|gif)([?#]|$)/i;

/** Fills its box with the medium, or with the icon of its kind. A video may be given by its poster. */
export function MediaThumb({ kind, url }: { kind: string | undefined; url: string | undefined }) {
  if (kind === 'audio') return <AudioLines className={styles.icon} />;
  if (kind === 'text') return <FileText className={styles.icon} />;
  const isFilm = kind === 'video' && !pictureAddress.test(url ?? '');
  return isFilm ? <VideoThumb url={url} /> : <AssetImageThumb url={url} />;
}

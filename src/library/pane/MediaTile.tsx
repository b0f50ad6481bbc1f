import { AudioLines, FileText, ImageOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { VideoThumb } from '@/canvas/view/mentions/thumbs';
import { assetHashOf, isAssetReference } from '@/common/assetUrl';
import { onWindowEvent } from '@/common/windowEvents';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { smallWebPictures } from '@/storage/media/smallPictures';
import { MediaSyncPlaceholder } from '@/storage/media/sync/MediaSyncPlaceholder';
import { findPresent, useSyncedMediaSource } from '@/storage/media/sync/useSyncedMediaSource';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import styles from './card.module.css';
import paneStyles from './pane.module.css';
import type { Cover } from './records';

/** Whether the element has ever come near the visible part of its list. */
function useInView(element: Element | null): boolean {
  const [isInView, setInView] = useState(false);
  useEffect(() => {
    if (!element || isInView) return;
    const root = element.closest(`.${paneStyles.scroller}, .cx-modal-body`);
    const watcher = new IntersectionObserver(
      entries => setInView(entries.some(entry => entry.isIntersecting)),
      {
        root,
        rootMargin: '800px 0px',
      },
    );
    watcher.observe(element);
    return () => watcher.disconnect();
  }, [element, isInView]);
  return isInView;
}

/** Rises when the medium's file arrives: an item from another device is listed before that. */
export function useArrivals(url: string): number {
  const [count, setCount] = useState(0);
  useEffect(
    () =>
      onWindowEvent(
        'asset-changed',
        ({ hash }) => hash === assetHashOf(url) && setCount(before => before + 1),
      ),
    [url],
  );
  return count;
}

function Picture({ url, isPublic }: { url: string; isPublic?: boolean }) {
  const src = useSmallPicture(url, isPublic && !isAssetReference(url) ? smallWebPictures : undefined);
  const [failed, setFailed] = useState<string>();
  if (src && failed === src) return <ImageOff className={styles.failed} />;
  return src && <img src={src} alt="" decoding="async" draggable={false} onError={() => setFailed(src)} />;
}

function Medium({ type, url, mediaState, isPublic }: MediaTileProps) {
  const find = type === 'audio' ? findPresent : undefined;
  const { state } = useSyncedMediaSource(toDisplayMediaUrl(url), mediaState, undefined, find);
  if (state !== 'ready') return <MediaSyncPlaceholder state={state} />;
  if (type === 'text') return <FileText />;
  if (type === 'audio') return <AudioLines />;
  return type === 'video' ? <VideoThumb url={url} /> : <Picture url={url} isPublic={isPublic} />;
}

interface MediaTileProps extends Cover {
  /** A picture of any size in the product's own storage: a small copy is shown and kept, as of a file. */
  isPublic?: boolean;
}

/** Fills its box with a medium, or with the reason why that isn't here. */
export function MediaTile({ type, url, mediaState, isPublic }: MediaTileProps) {
  const [element, setElement] = useState<Element | null>(null);
  const arrivals = useArrivals(url);
  return (
    <span ref={setElement} className={styles.medium}>
      {useInView(element) && (
        <Medium key={arrivals} type={type} url={url} mediaState={mediaState} isPublic={isPublic} />
      )}
    </span>
  );
}

import { ImageOff } from 'lucide-react';
import { useState } from 'react';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import type { LibraryItem } from '@/storage/library/records';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';
import { MediaSyncPlaceholder } from '@/storage/media/sync/MediaSyncPlaceholder';
import { useSyncedMediaSource } from '@/storage/media/sync/useSyncedMediaSource';
import { useArrivals } from '../pane/MediaTile';
import type { DialogProps } from './AssetDialogs';
import styles from './assets.module.css';

function Unreadable() {
  return (
    <EmptyState icon={<ImageOff />} title="素材暂时读取不到" hint="可能还在从另一台设备同步，或文件已失效" />
  );
}

function Film({ url }: { url: string }) {
  const { effectiveSrc, handleError, failed } = useFilmSource(url);
  if (failed) return <Unreadable />;
  // biome-ignore lint/a11y/useMediaCaption: the user's own film has none.
  return <video src={effectiveSrc} controls autoPlay onError={handleError} />;
}

function Picture({ src, name }: { src: string; name: string }) {
  const [hasFailed, setFailed] = useState(false);
  return hasFailed ? <Unreadable /> : <img src={src} alt={name} onError={() => setFailed(true)} />;
}

function Medium({ name, type, url, mediaState }: LibraryItem) {
  const { src, state } = useSyncedMediaSource(toDisplayMediaUrl(url), mediaState);
  if (state !== 'ready') return <MediaSyncPlaceholder state={state} />;
  return type === 'video' ? <Film url={url} /> : <Picture src={src} name={name} />;
}

export function MediaPreview({ asset, onClose }: DialogProps) {
  const arrivals = useArrivals(asset.url);
  return (
    <Modal open sub width={880} title={asset.name || '预览'} onClose={onClose}>
      <div className={styles.preview}>
        <Medium key={arrivals} {...asset} />
      </div>
    </Modal>
  );
}

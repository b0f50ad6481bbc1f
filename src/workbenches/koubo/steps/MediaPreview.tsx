import { useState } from 'react';
import { AudioPlayer } from '@/canvas/nodes/players/AudioPlayer';
import { useHoverPreview } from '@/canvas/nodes/players/useHoverPreview';
import { mediaKindLabels } from '@/common/mediaTypes';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import type { MaterialKind } from './materials';
import styles from './steps.module.css';

interface PreviewProps {
  url: string;
  kind: MaterialKind;
  height?: number;
  controls?: boolean;
}

const Broken = ({ kind }: { kind: MaterialKind }) => (
  <small className={styles.error}>{`这个地址加载不出来，可能不是有效的${mediaKindLabels[kind]}。`}</small>
);

function Picture({ url, height }: { url: string; height: number }) {
  const { hoverProps, preview } = useHoverPreview(url, { delayMs: 140, size: 460, placement: 'right' });
  const [isBroken, setBroken] = useState(false);
  const shown = useSmallPicture(url);
  if (isBroken) return <Broken kind="image" />;
  return (
    <>
      <img {...hoverProps} src={shown} alt="" style={{ height }} onError={() => setBroken(true)} />
      {preview}
    </>
  );
}

function Film({ url, height, controls }: { url: string; height: number; controls: boolean }) {
  const { effectiveSrc, handleError, failed } = useFilmSource(url);
  if (failed) return <Broken kind="video" />;
  return (
    <video
      src={effectiveSrc}
      style={{ height }}
      controls={controls}
      muted
      playsInline
      preload="metadata"
      onError={handleError}
    />
  );
}

/** A small view of a medium, or a line that says that there is none at its address. */
export function KouboMediaPreview({ url, kind, height = 88, controls = true }: PreviewProps) {
  if (kind === 'audio') return <KouboAudioPlayer src={url} />;
  return (
    <span className={styles.preview}>
      {kind === 'image' ? (
        <Picture url={url} height={height} />
      ) : (
        <Film url={url} height={height} controls={controls} />
      )}
    </span>
  );
}

export const KouboAudioPlayer = ({ src }: { src: string }) => (
  <div className={styles.sound}>
    <AudioPlayer src={src} staticWaveform />
  </div>
);

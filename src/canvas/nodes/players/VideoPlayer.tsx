import { VideoOff } from 'lucide-react';
import { useState } from 'react';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { LodMediaPoster, Notice } from '../body/placeholders';
import type { NodeView } from '../registry/records';
import styles from './players.module.css';

interface VideoPlayerProps {
  node: NodeView;
  src: string;
  poster?: string;
  onLoad: MediaLoadHandler;
  onPosterError(): void;
}

/** A film is a still until the pointer comes, and stays a player for as long as it plays. */
export function VideoPlayer({ node, src, poster, onLoad, onPosterError }: VideoPlayerProps) {
  const [isPlaying, setPlaying] = useState(false);
  const [failedSrc, setFailedSrc] = useState<string>();
  if (failedSrc === src)
    return <Notice Icon={VideoOff} title="视频无法播放" hint="文件可能已损坏，请重新导入" />;
  const isActive = (node.isHovered || node.isOnlySelected) && !node.isDragging;
  if (poster && !isActive && !isPlaying)
    return <LodMediaPoster kind="video" src={poster} onLoad={onLoad} onError={onPosterError} />;
  return (
    // biome-ignore lint/a11y/useMediaCaption: the user's own film has none
    <video
      className={styles.video}
      src={src}
      poster={poster}
      preload="metadata"
      controls={isActive}
      onLoadedMetadata={onLoad}
      onPlay={() => setPlaying(true)}
      onPause={() => setPlaying(false)}
      onError={() => setFailedSrc(src)}
    />
  );
}

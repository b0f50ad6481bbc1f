import { VideoOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isLocalAssetUrl } from '@/common/assetUrl';
import { extensionOf } from '@/common/mediaTypes';
import { useStreamLinkRenewal } from '@/storage/media/playback/useStreamLinkRenewal';
import { useVideoSource } from '@/storage/media/playback/useVideoSource';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { LodMediaPoster } from '../body/placeholders';
import { readVideoCodecAndFps } from '../files/mediaFacts';
import type { NodeView } from '../registry/records';
import { canMakePlayable } from './makePlayable';
import { UnknownCodec, Unplayable } from './Unplayable';
import { useSoleSound } from './usePlayback';
import { VideoControls } from './VideoControls';
import styles from './video.module.css';
import { videoTimeProviders } from './videoTime';

interface VideoPlayerProps {
  node: NodeView;
  src: string;
  poster?: string;
  onLoad: MediaLoadHandler;
  onPosterError(): void;
  /** Asks for a fresh player. */
  onReload(): void;
}

/**
 * The browser says the same of a strange codec, of a film cut off in its head, and of a mended one whose old bytes it
 * remembers. The file tells them apart, where the host can read it.
 */
async function isUnknownCodec(error: MediaError | null, videoUrl: string | undefined): Promise<boolean> {
  // Browsers open no such file, whatever its codec.
  const isAvi = extensionOf(videoUrl ?? '') === 'avi';
  if (!isAvi && !/NO_SUPPORTED_STREAMS/.test(error?.message ?? '')) return false;
  if (!videoUrl || !isLocalAssetUrl(videoUrl) || !canMakePlayable()) return true;
  const codec = (await readVideoCodecAndFps(videoUrl))?.codec;
  return Boolean(codec) && !(isAvi ? /^none$/ : /^(none|h264|vp8|vp9|av1)$/).test(codec ?? '');
}

/**
 * A film is a still until the pointer comes: a decoder is dear, and a canvas shows many. Once the user has played or
 * moved it, it stays where it is.
 */
export function VideoPlayer({ node, src, poster, onLoad, onPosterError, onReload }: VideoPlayerProps) {
  const link = useStreamLinkRenewal(src, node.data.video);
  const { effectiveSrc, handleError, failed } = useVideoSource(link.src);
  const [video, setVideo] = useState<HTMLVideoElement | null>(null);
  const [isInUse, setInUse] = useState(false);
  const [hasNoPicture, setNoPicture] = useState(false);
  useSoleSound(video);
  useEffect(() => {
    if (!video) return;
    videoTimeProviders.set(node.id, () => video.currentTime);
    return () => void videoTimeProviders.delete(node.id);
  }, [node.id, video]);

  if (hasNoPicture) return <UnknownCodec nodeId={node.id} videoUrl={node.data.video} />;
  if (failed) return <Unplayable Icon={VideoOff} title="视频无法播放" onReload={onReload} />;
  const isActive = (node.isHovered || node.isOnlySelected) && !node.isDragging;
  return (
    <div className={styles.player}>
      <LodMediaPoster kind="video" src={poster} onLoad={onLoad} onError={onPosterError} />
      {(isActive || isInUse || !poster) && (
        // biome-ignore lint/a11y/useMediaCaption: the user's own film has none
        <video
          ref={setVideo}
          className="cx-fill cx-cover"
          src={effectiveSrc}
          preload="metadata"
          playsInline
          onLoadedMetadata={event => {
            // The browser plays the sound of a film whose picture it can't decode, and reports no error.
            setNoPicture(event.currentTarget.videoWidth === 0);
            onLoad(event);
          }}
          onPlay={() => setInUse(true)}
          onSeeking={() => setInUse(true)}
          onError={event => {
            // Healing doesn't wait for the answer: the user may press play at once.
            void isUnknownCodec(event.currentTarget.error, node.data.video).then(
              isUnknown => isUnknown && setNoPicture(true),
            );
            if (!link.handleStreamError(event)) handleError(event);
          }}
        />
      )}
      {isActive && video && <VideoControls node={node} video={video} />}
    </div>
  );
}

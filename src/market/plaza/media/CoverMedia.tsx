import { Film, ImageIcon, Music, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { classNames } from '@/kit/classNames';
import { AudioCover, Wave } from './AudioCover';
import { HoverVideoCover } from './HoverVideoCover';
import styles from './media.module.css';

export type CoverMode = 'image' | 'video' | 'audio';

export interface CoverMediaProps {
  mode: CoverMode;
  src?: string | null;
  /** A still of a film. */
  poster?: string | null;
  alt: string;
  /** In small places the signs are small too. */
  compact?: boolean;
  fit?: 'cover' | 'contain';
  /** Films play while the pointer rests on them, sounds by a button. */
  interactive?: boolean;
  hovered?: boolean;
  /** The cover is among the first to be seen. */
  priority?: boolean;
  onMeasure?(width: number, height: number): void;
}

/** How long a cover may load before its mark goes. */
const loadingMs = 6000;

/** The address of a film's first picture. Right at its start many films are black. */
export const firstFrameOf = (src: string) => (src.includes('#') ? src : `${src}#t=0.1`);

/** What a card shows of a work. */
export function CoverMedia(props: CoverMediaProps) {
  const { mode, src, poster, interactive, compact, fit } = props;
  const [failedSrc, setFailedSrc] = useState<string | null>();
  const fail = () => setFailedSrc(src);
  const hasFailed = !src || failedSrc === src;
  const className = classNames(styles.cover, compact && styles.compact, fit === 'contain' && styles.contain);
  function content() {
    if (mode === 'audio') {
      if (interactive && src && !hasFailed) return <AudioCover src={src} onFail={fail} />;
      return (
        <span className={styles.sound}>
          <Music />
          <Wave />
        </span>
      );
    }
    if (interactive && mode === 'video' && src && !hasFailed) {
      return <HoverVideoCover {...props} src={src} onFail={fail} />;
    }
    // A film's poster is enough, also when its film is gone.
    if (hasFailed && !(mode === 'video' && poster && !src)) {
      return <span className={styles.missing}>{mode === 'video' ? <Film /> : <ImageIcon />}</span>;
    }
    return mode === 'video' ? (
      <StillFilm {...props} onFail={fail} />
    ) : (
      <Picture {...props} src={src ?? ''} onFail={fail} />
    );
  }
  return <span className={className}>{content()}</span>;
}

interface PieceProps extends CoverMediaProps {
  onFail(): void;
}

function useReady() {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setReady(true), loadingMs);
    return () => clearTimeout(timer);
  }, []);
  return [isReady, () => setReady(true)] as const;
}

export function Picture({ src, alt, priority, onMeasure, onFail }: PieceProps) {
  const [isReady, setReady] = useReady();
  return (
    <>
      <img
        src={src ?? ''}
        alt={alt}
        loading={priority ? 'eager' : 'lazy'}
        fetchPriority={priority ? 'high' : 'auto'}
        decoding="async"
        draggable={false}
        onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
          setReady();
          onMeasure?.(naturalWidth, naturalHeight);
        }}
        onError={onFail}
      />
      {!isReady && <span className={styles.loading} />}
    </>
  );
}

function StillFilm({ src, poster, alt, onFail, ...rest }: PieceProps) {
  const [hasPoster, setPoster] = useState(Boolean(poster));
  const [isReady, setReady] = useReady();
  if (hasPoster) {
    return (
      <>
        <Picture {...rest} src={poster} alt={alt} onFail={() => setPoster(false)} />
        <PlayGlyph />
      </>
    );
  }
  return (
    <>
      <video
        src={firstFrameOf(src ?? '')}
        aria-label={alt}
        muted
        playsInline
        preload="metadata"
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) =>
          rest.onMeasure?.(videoWidth, videoHeight)
        }
        onLoadedData={setReady}
        onError={onFail}
      />
      {isReady ? <PlayGlyph /> : <span className={styles.loading} />}
    </>
  );
}

export const PlayGlyph = () => (
  <span className={styles.glyph} aria-hidden>
    <Play />
  </span>
);

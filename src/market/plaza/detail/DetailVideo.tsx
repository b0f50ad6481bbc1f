import { useEffect, useRef } from 'react';
import { usePrefersReducedMotion } from '@/kit/reducedMotion';
import { claimMediaPlayback, releaseMediaPlayback } from '../media/playback';

interface DetailVideoProps {
  src: string;
  poster?: string | null;
  active?: boolean;
  className?: string;
}

/** A work's film. It plays silently while it is what the user looks at. */
export function DetailVideo({ src, poster, active = true, className }: DetailVideoProps) {
  const film = useRef<HTMLVideoElement>(null);
  const isStill = usePrefersReducedMotion();
  useEffect(() => {
    const element = film.current;
    if (!active || !element) return;
    element.muted = true;
    claimMediaPlayback(element);
    element.play().catch(() => {});
    return () => {
      element.pause();
      releaseMediaPlayback(element);
    };
  }, [active]);
  return (
    // biome-ignore lint/a11y/useMediaCaption: works have no captions.
    <video
      ref={film}
      className={className}
      src={src}
      poster={poster ?? undefined}
      controls
      controlsList="nodownload"
      playsInline
      preload="metadata"
      loop={!isStill}
    />
  );
}

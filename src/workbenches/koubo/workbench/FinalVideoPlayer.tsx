import { useEffect, useEffectEvent, useState } from 'react';
import { useSoleSound } from '@/canvas/nodes/players/usePlayback';
import { createLog } from '@/common/log';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';

const log = createLog('koubo');

/** A player's state, for the log when it won't play. */
const stateOf = ({ readyState, networkState, error, currentSrc }: HTMLVideoElement) =>
  `readyState=${readyState} networkState=${networkState} code=${error?.code} message=${error?.message} src=${currentSrc}`;

/** Plays a finished film. One that changes its source while it plays goes on playing. */
export function FinalVideoPlayer({
  url,
  onMeasured,
}: {
  url: string;
  onMeasured?(size: { width: number; height: number }): void;
}) {
  const { effectiveSrc, handleError } = useFilmSource(url);
  const [player, setPlayer] = useState<HTMLVideoElement | null>(null);
  const [wasPlaying, setWasPlaying] = useState(false);
  useSoleSound(player);

  const goOn = useEffectEvent((started: HTMLVideoElement) => {
    if (!wasPlaying) return;
    started.play().catch((error: Error) => {
      if (error.name !== 'AbortError') log.warn('成片补播失败:', error, stateOf(started));
    });
  });
  // Only another source builds another player.
  useEffect(() => {
    if (player) goOn(player);
  }, [player]);

  return (
    // biome-ignore lint/a11y/useMediaCaption: the captions are part of the picture
    <video
      key={effectiveSrc}
      ref={setPlayer}
      src={effectiveSrc}
      controls
      playsInline
      className="cx-contain"
      onPlay={() => setWasPlaying(true)}
      onPause={event => setWasPlaying(Boolean(event.currentTarget.error))}
      onError={handleError}
      onLoadedMetadata={({ currentTarget: { videoWidth: width, videoHeight: height } }) =>
        onMeasured?.({ width, height })
      }
    />
  );
}

import { type SyntheticEvent, useEffect, useEffectEvent, useRef } from 'react';
import { createLog } from '@/common/log';
import { useFilmSource } from '@/storage/media/playback/useFilmSource';
import { showFirstFrame } from '@/storage/media/showFirstFrame';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import styles from './face.module.css';
import { foldPlayback, type PlayKey } from './foldPlayback';

const log = createLog('折叠堆卡面');

interface FacePlayerProps {
  kind: 'video' | 'audio';
  media: string;
  playKey: PlayKey;
  paused: boolean;
}

/** Plays a film or a sound on its card, and gives up its key at the end. */
export function FacePlayer({ kind: Element, media, playKey, paused }: FacePlayerProps) {
  const { effectiveSrc: src, handleError, failed } = useFilmSource(media);
  const player = useRef<HTMLVideoElement>(null);
  const progress = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (paused) player.current?.pause();
    // A medium that fails says so by its error event; a pause that comes early is no failure.
    else if (src) player.current?.play().catch(() => {});
  }, [paused, src]);

  function showProgress({ currentTarget: { currentTime, duration } }: SyntheticEvent<HTMLMediaElement>) {
    progress.current?.style.setProperty('scale', `${duration > 0 ? currentTime / duration : 0} 1`);
  }

  const giveUp = useEffectEvent(() => {
    const what = Element === 'audio' ? '音频' : '视频';
    log.warn(`${what}就地播放失败：${playKey.place}:${playKey.nodeId} ${media.slice(0, 120)}`);
    foldPlayback.release(playKey);
  });
  useEffect(() => {
    if (failed) giveUp();
  }, [failed]);

  return (
    <>
      <Element
        ref={player}
        className={styles.picture}
        src={src}
        onTimeUpdate={showProgress}
        onEnded={() => foldPlayback.release(playKey)}
        onError={handleError}
      />
      <div ref={progress} className={styles.progress} />
    </>
  );
}

/** The first frame of a film that has no poster yet. */
export function FilmStill({ media }: { media: string }) {
  return (
    <video
      className={styles.picture}
      src={useDisplayMediaUrl(media)}
      preload="metadata"
      muted
      onLoadedMetadata={showFirstFrame}
    />
  );
}

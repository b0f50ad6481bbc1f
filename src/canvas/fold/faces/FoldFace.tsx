import { Pause, Play } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import type { NodePreview } from '@/canvas/model/nodePreview';
import { keepInside } from '@/kit/keepInside';
import { Spinner } from '@/kit/status/Loading';
import { FacePicture } from './FacePicture';
import { FacePlayer, FilmStill } from './FacePlayer';
import styles from './face.module.css';
import { faceKinds, isEmptyFace } from './faceKinds';
import { foldPlayback, type PlayPlace, usePlayState } from './foldPlayback';

interface FoldFaceProps {
  item: NodePreview;
  /** The card's place among those that can play. Left out, the face plays nothing. */
  playPlace?: PlayPlace;
  showName?: boolean;
  emptyHint?: boolean;
  /** Called before the face starts to play. */
  onPlay?(): void;
}

/** The front of a card. It fills the box that it is put in. */
export function FoldFace({ item, playPlace, showName, emptyHint, onPlay }: FoldFaceProps) {
  const { id, kind, src, label, loading, media, text } = item;
  const playKey = useMemo(() => playPlace && { place: playPlace, nodeId: id }, [playPlace, id]);
  useEffect(() => playKey && (() => foldPlayback.release(playKey)), [playKey]);
  const state = usePlayState(playKey);
  const isPlaying = state === 'here' || state === 'there';
  const isMedium = kind === 'video' || kind === 'audio';
  const { icon: Icon, name: kindName } = faceKinds[kind];
  const saysItsName = kind === 'audio' || (isEmptyFace(item) && label === kindName);
  const playLabel = isPlaying ? '暂停' : '播放';

  return (
    <div className={styles.face} data-kind={kind} data-playing={state === 'here' || undefined}>
      {kind === 'text' ? (
        <p className={styles.text}>{text?.slice(0, 400)}</p>
      ) : (
        <div className={styles.sign}>
          <Icon />
          {kind === 'audio' && <strong>{label}</strong>}
          {isEmptyFace(item) && <strong>{kindName}</strong>}
          {isEmptyFace(item) && emptyHint && <small>选中节点，在下方工作台配置后运行</small>}
        </div>
      )}
      {src && <FacePicture face={item} className={styles.picture} />}
      {kind === 'video' && media && !src && <FilmStill media={media} />}
      {isMedium && media && playKey && state.startsWith('here') && (
        <FacePlayer kind={kind} media={media} playKey={playKey} paused={state === 'here-paused'} />
      )}
      {showName && label && !saysItsName && <span className={styles.name}>{label}</span>}
      {isMedium && !loading && playKey && (
        <button
          type="button"
          className={styles.play}
          aria-label={playLabel}
          title={playLabel}
          onPointerDown={keepInside}
          onDoubleClick={keepInside}
          onClick={event => {
            event.stopPropagation();
            if (!isPlaying) onPlay?.();
            foldPlayback.toggle(playKey);
          }}
        >
          {isPlaying ? <Pause /> : <Play />}
        </button>
      )}
      {kind === 'video' && !loading && !playKey && (
        <span className={styles.play} aria-hidden>
          <Play />
        </span>
      )}
      {loading && (
        <div className={styles.busy}>
          <Spinner size={22} />
        </div>
      )}
    </div>
  );
}

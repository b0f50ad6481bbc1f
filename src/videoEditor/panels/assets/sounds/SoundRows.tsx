/*
 * Draws sounds as rows that can be previewed, added to the timeline and saved. The list holds the
 * id of the playing sound, and a row starts or stops its player in an effect that follows that id.
 * The end of a preview, or its failure, goes back up as null.
 */
import { Heart, Pause, Play, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { soundsLog } from '../log';
import { addSoundToTimeline } from './addSoundToTimeline';
import { useSavedSoundsStore } from './savedSoundsStore';
import styles from './sounds.module.css';
import type { SoundEffect } from './soundsStore';

/** Answers how to stop it, after which `onEnd` isn't called. */
function playPreview(url: string, onEnd: () => void): () => void {
  const player = new Audio(url);
  const stop = new AbortController();
  // One signal removes both listeners at once when the preview is stopped.
  for (const event of ['ended', 'error']) player.addEventListener(event, onEnd, { signal: stop.signal });
  player.play().catch(error => {
    // Pausing before playback has begun makes `play()` reject. After a deliberate stop that is no
    // failure, so it is neither logged nor reported.
    if (stop.signal.aborted) return;
    soundsLog.error('Failed to play sound preview:', error);
    onEnd();
  });
  return () => {
    stop.abort();
    player.pause();
  };
}

interface SoundRowProps {
  sound: SoundEffect;
  isPlaying: boolean;
  /**
   * Null means that nothing plays. Must keep its identity between renders, since the effect
   * depends on it: a new function each time would restart the sound.
   */
  onPlayingChange: (id: number | null) => void;
}

function SoundRow({ sound, isPlaying, onPlayingChange }: SoundRowProps) {
  const { id, name, username, previewUrl } = sound;
  const isSaved = useSavedSoundsStore(state => state.isSoundSaved(id));
  const toggleSavedSound = useSavedSoundsStore(state => state.toggleSavedSound);
  // The returned stop function is the effect's cleanup, so the sound ends when another row takes
  // over, the URL changes or the row unmounts.
  useEffect(() => {
    if (isPlaying && previewUrl) return playPreview(previewUrl, () => onPlayingChange(null));
  }, [isPlaying, previewUrl, onPlayingChange]);

  const saveLabel = isSaved ? '从收藏移除' : '收藏音效';
  return (
    <li aria-label={name} className={styles.row}>
      <button
        type="button"
        aria-pressed={isPlaying}
        className={styles.main}
        onClick={() => onPlayingChange(isPlaying || !previewUrl ? null : id)}
      >
        <span className={styles.tile}>{isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}</span>
        <span className={styles.names}>
          <span>{name}</span>
          <small className="cx-note">{username}</small>
        </span>
      </button>
      <IconButton
        size="sm"
        label="添加到时间线"
        title="添加到时间线"
        onClick={() => addSoundToTimeline(sound)}
      >
        <Plus />
      </IconButton>
      <IconButton size="sm" label={saveLabel} title={saveLabel} onClick={() => toggleSavedSound(sound)}>
        <Heart className={isSaved ? styles.saved : undefined} />
      </IconButton>
    </li>
  );
}

/** One sound at most plays, and only while its row is there. */
export function SoundRows({ sounds }: { sounds: readonly SoundEffect[] }) {
  const [playingId, setPlayingId] = useState<number | null>(null);
  // When a filter removes the playing row, the id is forgotten too; otherwise the sound would
  // start again by itself once the row came back.
  if (playingId !== null && !sounds.some(({ id }) => id === playingId)) setPlayingId(null);
  return (
    <ul>
      {sounds.map(sound => (
        <SoundRow
          key={sound.id}
          sound={sound}
          isPlaying={sound.id === playingId}
          onPlayingChange={setPlayingId}
        />
      ))}
    </ul>
  );
}

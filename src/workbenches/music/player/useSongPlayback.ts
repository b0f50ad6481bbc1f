/*
 * Keeps one audio element in step with the player's state and remembers where the song stands. A
 * new song or address runs `load`, which picks the starting place; once the metadata is there the
 * element is moved to it, and from then on time updates report the position. The ref `place` holds
 * what the listeners share without a redraw, while `position` and `duration` are state because the
 * bar shows them. The returned `element` has to be spread on the same audio element that the ref
 * points to.
 */
import { type RefObject, useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';
import type { PlayableSong } from '../model/musicWork';
import type { MusicWorkbenchActions, PlayerState } from '../state/musicWorkbench';
import { rememberLastPlayed } from '../state/playerMemory';

const saveEveryMs = 5000;

interface SongPlaybackOptions {
  audio: RefObject<HTMLAudioElement | null>;
  song: PlayableSong;
  player: PlayerState;
  actions: Pick<MusicWorkbenchActions, 'setPlaying'>;
  onEnded(): void;
}

/** Where the sound stands. It changes several times a second, so only the bar may draw with it. */
export function useSongPlayback({ audio, song, player, actions, onEnded }: SongPlaybackOptions) {
  const { playing, volume, muted, mode, resumeAt } = player;
  const { setPlaying } = actions;
  const url = song.audio.assetUrl;
  const [position, setPosition] = useState(0);
  const [duration, setDuration] = useState(0);
  /** `pending`: where to go once the element knows how long the sound is. */
  const place = useRef<{ songId: string; last: number; pending?: number; savedAt: number }>(undefined);
  // Until the file tells its length, or when that isn't finite, the song's own figure is used.
  const total = duration || song.durationSec || 0;

  // Stays the same function across renders; otherwise the cleanup that saves on unmounting would
  // also run between renders.
  const save = useCallback((pos: number) => {
    const at = place.current;
    if (!at) return;
    at.savedAt = Date.now();
    at.last = pos;
    rememberLastPlayed({ id: at.songId, pos });
  }, []);

  // An effect event sees the latest `resumeAt` without making the effect run again when it
  // changes. A start of 0 leaves nothing pending.
  const load = useEffectEvent(() => {
    const before = place.current;
    // A song that was brought to this machine while it played has another address, and goes on.
    const start = before?.songId === song.id ? before.last : (resumeAt ?? 0);
    place.current = { songId: song.id, last: start, pending: start || undefined, savedAt: 0 };
    setPosition(start);
    setDuration(0);
    save(start);
    if (start && audio.current) audio.current.currentTime = start;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address is another file, also of the same song.
  useEffect(() => load(), [song.id, url]);
  useEffect(() => () => save(place.current?.last ?? 0), [save]);

  // Serves as the identity of this player's claim, so claiming and releasing must use the same
  // function.
  const stop = useMemo(() => () => setPlaying(false), [setPlaying]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: an element that loads anew has stopped.
  useEffect(() => {
    const element = audio.current;
    if (!element) return;
    if (!playing) return element.pause();
    claimActiveAudio(stop);
    // AbortError means that a pause or a new load overtook the start, which is no failure. Any
    // other refusal sets the state back to not playing.
    element.play().catch(error => error?.name !== 'AbortError' && stop());
  }, [audio, playing, url, stop]);
  useEffect(() => () => releaseActiveAudio(stop), [stop]);

  useEffect(() => {
    if (!audio.current) return;
    audio.current.volume = volume;
    audio.current.muted = muted;
  }, [audio, volume, muted]);

  const element = {
    src: url,
    preload: 'metadata' as const,
    loop: mode === 'one',
    onLoadedMetadata() {
      const [sound, at] = [audio.current, place.current];
      if (!sound || !at) return;
      const length = Number.isFinite(sound.duration) ? sound.duration : 0;
      setDuration(length);
      // A stored 83 in a file of 60 seconds becomes 60. Without a known length the place is used
      // as it is.
      if (at.pending !== undefined) sound.currentTime = length ? Math.min(at.pending, length) : at.pending;
      at.pending = undefined;
    },
    onDurationChange() {
      const length = audio.current?.duration ?? 0;
      if (Number.isFinite(length)) setDuration(length);
    },
    onTimeUpdate() {
      const [sound, at] = [audio.current, place.current];
      // While a place is pending the element may still report 0, which would overwrite the place
      // to go to.
      if (!sound || !at || at.pending !== undefined) return;
      at.last = sound.currentTime;
      setPosition(sound.currentTime);
      // Saves at most once in five seconds while playing; pausing, ending and seeking by key save
      // by themselves.
      if (!sound.paused && Date.now() - at.savedAt >= saveEveryMs) save(sound.currentTime);
    },
    onPause() {
      const [sound, at] = [audio.current, place.current];
      if (!sound || !at) return;
      // A pause before the metadata arrives keeps the pending place instead of the element's 0.
      // The element also pauses just before it reports its end, and marking that as not playing
      // would keep the next song from starting.
      save(at.pending ?? sound.currentTime);
      // The keyboard's media keys stop the element itself.
      if (!sound.ended) setPlaying(false);
    },
    onPlay: () => setPlaying(true),
    onEnded() {
      // A finished song begins from the start next time.
      save(0);
      setPosition(0);
      onEnded();
    },
    onError() {
      setPlaying(false);
      toast.error('播放失败：音频文件无法读取，请检查存储目录或重新生成');
    },
  };

  function seek(wanted: number, byKey: boolean) {
    const [sound, at] = [audio.current, place.current];
    if (!sound || !at || !total) return;
    const time = Math.min(total, Math.max(0, wanted));
    // Drops the pending place, or the metadata arriving later would undo the seek.
    at.pending = undefined;
    at.last = time;
    sound.currentTime = time;
    setPosition(time);
    if (byKey) save(time);
  }

  return { element, position, total, seek, savePosition: () => save(place.current?.last ?? 0) };
}

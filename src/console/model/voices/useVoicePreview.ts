import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { resolveAssetDisplayUrl } from '@/storage/media/displayUrl';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';
import { getTtsPreviewOverrides, seedAudioPreviewUrl } from './previews';
import { getVoiceCatalog, subscribeVoiceCatalog } from './voiceCatalog';

export type PreviewSource = (voiceId: string) => string | undefined;

export interface VoicePreview {
  playingId: string | undefined;
  toggle(voiceId: string): void;
  stop(): void;
  urlOf: PreviewSource;
}

export const useVoiceCatalog = () => useSyncExternalStore(subscribeVoiceCatalog, getVoiceCatalog);

/** Answers how to silence the page's other players. `stop` must keep its identity. */
export function useActiveAudioClaim(stop: () => void): () => void {
  useEffect(() => () => releaseActiveAudio(stop), [stop]);
  return () => claimActiveAudio(stop);
}

/** Plays one sample at a time. `onFailure` hears of one that can't be played. */
export function useVoicePreview(
  urlOf: PreviewSource,
  enabled = true,
  onFailure?: (error: unknown) => void,
): VoicePreview {
  const [playingId, setPlayingId] = useState<string>();
  const player = useRef<HTMLAudioElement>(undefined);
  const stop = useCallback(() => {
    player.current?.pause();
    player.current = undefined;
    setPlayingId(undefined);
  }, []);
  const claim = useActiveAudioClaim(stop);
  useEffect(() => (enabled ? stop : undefined), [enabled, stop]);

  function toggle(voiceId: string) {
    stop();
    const url = enabled && voiceId !== playingId && urlOf(voiceId);
    if (!url) return;
    // Made and loaded in the press itself: later, some browsers take its playing for one that nobody asked for.
    const audio = new Audio();
    audio.load();
    // A sample that was stopped reports that late, when the next one may be playing.
    const isCurrent = () => player.current === audio;
    const end = () => isCurrent() && stop();
    player.current = audio;
    Object.assign(audio, { onplay: claim, onended: end });
    setPlayingId(voiceId);
    resolveAssetDisplayUrl(url)
      .then(address => {
        if (!isCurrent()) return;
        audio.src = address;
        return audio.play();
      })
      .catch(error => {
        if (isCurrent()) onFailure?.(error);
        end();
      });
  }
  return { playingId, toggle, stop, urlOf };
}

export function useSeedAudioPreview(enabled = true): VoicePreview {
  const overrides = enabled ? getTtsPreviewOverrides() : {};
  return useVoicePreview(id => (id ? seedAudioPreviewUrl(id, overrides) : undefined), enabled);
}

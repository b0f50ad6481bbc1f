import { useEffect, useMemo, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { type LoanedUrl, resolveAssetObjectUrl } from '@/storage/media/assetBytes';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';

/** Loads on its first use. After `release` it starts anew. */
function createCardPlayer(url: string, onPlaying: (isPlaying: boolean) => void) {
  let loaded: { audio: HTMLAudioElement; loan: LoanedUrl } | undefined;
  let loading: symbol | undefined;
  const pause = () => loaded?.audio.pause();

  async function load() {
    const turn = Symbol();
    loading = turn;
    // Made and loaded in the press itself: later, some browsers take its playing for one that nobody asked for.
    const audio = new Audio();
    audio.load();
    const loan = await resolveAssetObjectUrl(url, 'audio/mpeg');
    if (loading !== turn) return loan.revoke();
    loading = undefined;
    audio.src = loan.url;
    audio.onplay = () => {
      claimActiveAudio(pause);
      onPlaying(true);
    };
    audio.onpause = () => onPlaying(false);
    loaded = { audio, loan };
  }

  function release() {
    pause();
    onPlaying(false);
    releaseActiveAudio(pause);
    loaded?.loan.revoke();
    loaded = undefined;
    loading = undefined;
  }

  async function toggle() {
    if (loading) return;
    if (loaded?.audio.paused === false) return pause();
    try {
      if (!loaded) await load();
      await loaded?.audio.play();
    } catch (error) {
      // Paused before it began.
      if (error instanceof DOMException && error.name === 'AbortError') return;
      release();
      toast.error('音频播放失败，文件可能已失效');
    }
  }

  return { toggle, release };
}

export function useCardAudio(url: string) {
  const [isPlaying, setPlaying] = useState(false);
  const player = useMemo(() => createCardPlayer(url, setPlaying), [url]);
  useEffect(() => player.release, [player]);
  return { isPlaying, toggle: player.toggle };
}

import { createStore } from 'zustand/vanilla';
import { toast } from '@/kit/dialogs/toast';
import { type LoanedUrl, resolveAssetObjectUrl } from '@/storage/media/assetBytes';
import { claimActiveAudio, releaseActiveAudio } from '@/storage/media/playback/activeAudio';

export interface PreviewState {
  playing: boolean;
  preparing: boolean;
  /** Both in seconds; the length is 0 until the sound is loaded. */
  position: number;
  duration: number;
}

const idle: PreviewState = { playing: false, preparing: false, position: 0, duration: 0 };

/** Plays one sound. It loads at its first start; whatever else sounds falls silent. */
export function createReferencePreview(url: string | undefined) {
  const store = createStore(() => idle);
  let loaded: { audio: HTMLAudioElement; loan: LoanedUrl } | undefined;
  let loading: symbol | undefined;
  /** The end of a range that is played alone. */
  let stopAt: number | undefined;
  let stopTimer: ReturnType<typeof setTimeout> | undefined;

  function pause() {
    stopAt = undefined;
    loaded?.audio.pause();
  }

  /** The element tells its place four times a second: too late for the end of a range. */
  function watchEnd(audio: HTMLAudioElement) {
    clearTimeout(stopTimer);
    if (stopAt === undefined || audio.paused) return;
    const left = stopAt - audio.currentTime;
    if (left <= 0.01) pause();
    else stopTimer = setTimeout(() => watchEnd(audio), left * 1000);
  }

  async function load(address: string): Promise<HTMLAudioElement | undefined> {
    const turn = Symbol();
    loading = turn;
    store.setState({ preparing: true });
    // Made and loaded in the press itself: later, some browsers take its playing for one that nobody asked for.
    const audio = new Audio();
    audio.load();
    const loan = await resolveAssetObjectUrl(address, 'audio/mpeg');
    if (loading !== turn) {
      loan.revoke();
      return undefined;
    }
    loading = undefined;
    audio.src = loan.url;
    audio.currentTime = store.getState().position;
    audio.onplay = () => {
      claimActiveAudio(pause);
      store.setState({ playing: true });
    };
    audio.onpause = () => {
      clearTimeout(stopTimer);
      store.setState({ playing: false });
    };
    audio.onended = () => {
      stopAt = undefined;
    };
    audio.ontimeupdate = () => {
      store.setState({ position: audio.currentTime });
      watchEnd(audio);
    };
    audio.ondurationchange = () =>
      store.setState({ duration: Number.isFinite(audio.duration) ? audio.duration : 0 });
    loaded = { audio, loan };
    store.setState({ preparing: false });
    return audio;
  }

  async function start(): Promise<void> {
    if (!url || loading) return;
    try {
      await (loaded?.audio ?? (await load(url)))?.play();
    } catch (error) {
      // Paused before it began.
      if (error instanceof DOMException && error.name === 'AbortError') return;
      release();
      toast.error('参考音乐播放失败，文件可能已失效');
    }
  }

  function seek(seconds: number): void {
    const position = Math.max(0, seconds);
    store.setState({ position });
    if (loaded) loaded.audio.currentTime = position;
  }

  function release(): void {
    pause();
    clearTimeout(stopTimer);
    releaseActiveAudio(pause);
    // A paused player still tells its place, which would overwrite the idle state.
    if (loaded) loaded.audio.ontimeupdate = null;
    loaded?.loan.revoke();
    loaded = undefined;
    loading = undefined;
    store.setState(idle);
  }

  return {
    store,
    release,
    seek,
    pause,
    start,
    toggle(): void {
      const { playing } = store.getState();
      pause();
      if (!playing) void start();
    },
    playRange(from: number, to: number): void {
      seek(from);
      stopAt = to;
      void start();
    },
  };
}

import { create } from 'zustand';
import { clamp } from '../model/numbers';

interface MediaPreviewState {
  /** The asset that is shown over the preview. */
  assetId: string | null;
  /** How far it has played, from 0 to 1. */
  progress: number;
  videoEl: HTMLMediaElement | null;
  open(asset: { assetId: string }): void;
  close(): void;
  setProgress(state: { progress: number }): void;
  setVideoEl(state: { videoEl: HTMLMediaElement | null }): void;
  seekToFraction(place: { fraction: number }): void;
}

/** Joins the media panel, whose cards open and scrub an asset, and the overlay that plays it. */
export const useMediaPreviewStore = create<MediaPreviewState>((set, get) => ({
  assetId: null,
  progress: 0,
  videoEl: null,
  open: ({ assetId }) => set(state => (state.assetId === assetId ? state : { assetId, progress: 0 })),
  close: () => set({ assetId: null, progress: 0 }),
  setProgress: ({ progress }) => set({ progress }),
  setVideoEl: ({ videoEl }) => set({ videoEl }),
  seekToFraction({ fraction }) {
    const { videoEl } = get();
    if (!videoEl || !Number.isFinite(videoEl.duration)) return;
    const progress = clamp(fraction, 0, 1);
    videoEl.currentTime = progress * videoEl.duration;
    set({ progress });
  },
}));

import { create } from 'zustand';

/** "smooth" decodes films at a smaller size for the preview. Exports never do. */
export type PreviewQuality = 'original' | 'smooth';

interface PreviewQualityState {
  quality: PreviewQuality;
  setQuality(choice: { quality: PreviewQuality }): void;
}

export const usePreviewQualityStore = create<PreviewQualityState>(set => ({
  quality: 'original',
  setQuality: ({ quality }) => set({ quality }),
}));

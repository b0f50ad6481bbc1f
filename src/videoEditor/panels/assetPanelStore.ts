/*
 * Keeps the asset panel's view state in one zustand store: the open tab, the media item to reveal,
 * and how media are shown and sorted. A reveal writes tab and highlight together, and the
 * highlight then stays until clearHighlight resets it or another reveal replaces it.
 */
import { create } from 'zustand';

export type AssetTabKey =
  | 'media'
  | 'sounds'
  | 'text'
  | 'stickers'
  | 'effects'
  | 'transitions'
  | 'captions'
  | 'adjustment'
  | 'settings';

export type MediaViewMode = 'grid' | 'list';
export type MediaSortKey = 'name' | 'type' | 'duration' | 'size';
export type MediaSortOrder = 'asc' | 'desc';

interface AssetPanelState {
  activeTab: AssetTabKey;
  /** The asset that the media tab is to scroll to and highlight. */
  highlightMediaId: string | null;
  mediaViewMode: MediaViewMode;
  mediaSortBy: MediaSortKey;
  mediaSortOrder: MediaSortOrder;
  setActiveTab(tab: AssetTabKey): void;
  requestRevealMedia(mediaId: string): void;
  clearHighlight(): void;
  setMediaViewMode(mode: MediaViewMode): void;
  setMediaSort(sort: { key: MediaSortKey; order: MediaSortOrder }): void;
}

/** State that outlives a switch of tabs, which unmounts a tab's panel. */
export const useAssetPanelStore = create<AssetPanelState>(set => ({
  activeTab: 'media',
  highlightMediaId: null,
  mediaViewMode: 'grid',
  mediaSortBy: 'name',
  mediaSortOrder: 'asc',
  setActiveTab: activeTab => set({ activeTab }),
  // Both fields change in one set, so no subscriber sees the new highlight beside the old tab. A
  // second request for an id that is still highlighted leaves the value equal.
  requestRevealMedia: highlightMediaId => set({ activeTab: 'media', highlightMediaId }),
  clearHighlight: () => set({ highlightMediaId: null }),
  setMediaViewMode: mediaViewMode => set({ mediaViewMode }),
  setMediaSort: ({ key, order }) => set({ mediaSortBy: key, mediaSortOrder: order }),
}));

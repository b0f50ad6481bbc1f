import { create } from 'zustand';

interface TimelineSettings {
  snappingEnabled: boolean;
  mainTrackMagnetEnabled: boolean;
  /** Whether elements move with the main clip that carries them. */
  linkageEnabled: boolean;
  /** The elements whose keyframe rows are unfolded. */
  expandedElementIds: ReadonlySet<string>;
  toggleSnapping(): void;
  toggleMainTrackMagnet(): void;
  toggleLinkage(): void;
  toggleElementExpanded(elementId: string): void;
}

export const useTimelineSettingsStore = create<TimelineSettings>(set => ({
  snappingEnabled: true,
  mainTrackMagnetEnabled: true,
  linkageEnabled: true,
  expandedElementIds: new Set(),
  toggleSnapping: () => set(state => ({ snappingEnabled: !state.snappingEnabled })),
  toggleMainTrackMagnet: () => set(state => ({ mainTrackMagnetEnabled: !state.mainTrackMagnetEnabled })),
  toggleLinkage: () => set(state => ({ linkageEnabled: !state.linkageEnabled })),
  toggleElementExpanded: elementId =>
    set(state => {
      const expandedElementIds = new Set(state.expandedElementIds);
      if (!expandedElementIds.delete(elementId)) expandedElementIds.add(elementId);
      return { expandedElementIds };
    }),
}));

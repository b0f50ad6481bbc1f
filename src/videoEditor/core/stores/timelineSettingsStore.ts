import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

interface TimelineSwitches {
  snappingEnabled: boolean;
  mainTrackMagnetEnabled: boolean;
  /** Whether elements move with the main clip that carries them. */
  linkageEnabled: boolean;
}

interface TimelineSettings extends TimelineSwitches {
  /** The elements whose keyframe rows are unfolded. */
  expandedElementIds: ReadonlySet<string>;
  toggleSnapping(): void;
  toggleMainTrackMagnet(): void;
  toggleLinkage(): void;
  toggleElementExpanded(elementId: string): void;
}

export const useTimelineSettingsStore = create<TimelineSettings>((set, get) => {
  // A pause that was left with the magnet off would be closed by the first edit after the cut is opened again.
  const stored = readJsonSetting(settingsKeys.cutTimelineSwitches, isRecord, {});
  function toggle(name: keyof TimelineSwitches) {
    set({ [name]: !get()[name] });
    const { snappingEnabled, mainTrackMagnetEnabled, linkageEnabled } = get();
    const switches: TimelineSwitches = { snappingEnabled, mainTrackMagnetEnabled, linkageEnabled };
    writeJsonSetting(settingsKeys.cutTimelineSwitches, switches);
  }
  return {
    snappingEnabled: stored.snappingEnabled !== false,
    mainTrackMagnetEnabled: stored.mainTrackMagnetEnabled !== false,
    linkageEnabled: stored.linkageEnabled !== false,
    expandedElementIds: new Set(),
    toggleSnapping: () => toggle('snappingEnabled'),
    toggleMainTrackMagnet: () => toggle('mainTrackMagnetEnabled'),
    toggleLinkage: () => toggle('linkageEnabled'),
    toggleElementExpanded: elementId =>
      set(state => {
        const expandedElementIds = new Set(state.expandedElementIds);
        if (!expandedElementIds.delete(elementId)) expandedElementIds.add(elementId);
        return { expandedElementIds };
      }),
  };
});

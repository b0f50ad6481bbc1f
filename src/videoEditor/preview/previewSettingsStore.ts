/*
 * Holds the preview's active guide, overlay switches and grid counts in a store backed by the JSON
 * settings. What was stored passes through the migration once, when the store is created, so the
 * actions start from checked values. After a change the subscription writes the three values back
 * under the same key, along with the version that the next read compares.
 */
import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import {
  clampGridCount,
  DEFAULT_GRID_CONFIG,
  type GridConfig,
  type GuideId,
  isGuideId,
} from './guides/records';
import type { OverlayVisibility } from './overlays/records';

interface PreviewSettings {
  activeGuide: GuideId | null;
  overlays: Record<string, boolean>;
  gridConfig: GridConfig;
}

interface PreviewSettingsState extends PreviewSettings {
  toggleGuide(id: GuideId): void;
  setGridConfig(config: Partial<GridConfig>): void;
  setOverlayVisibility(change: OverlayVisibility): void;
  toggleOverlayVisibility(overlay: { overlayId: string }): void;
}

const version = 6;

const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** Earlier versions kept the guide as `layoutGuide.platform`, and their overlays were others. */
export function migratePreviewSettings(stored: Record<string, unknown>): PreviewSettings {
  const state = fieldsOf(stored.state);
  const guide = state.activeGuide ?? fieldsOf(state.layoutGuide).platform;
  // With another version the comparison gives false, which fieldsOf turns into an empty record:
  // the switches start empty while guide and grid are still taken over.
  const switches = Object.entries(fieldsOf(stored.version === version && state.overlays));
  // Rows and cols are checked apart, so a stored { rows: 4, cols: 'x' } keeps the clamped 4 and
  // takes the default cols.
  const count = (key: keyof GridConfig) => {
    const value = fieldsOf(state.gridConfig)[key];
    return typeof value === 'number' ? clampGridCount(value) : DEFAULT_GRID_CONFIG[key];
  };
  return {
    activeGuide: isGuideId(guide) ? guide : null,
    overlays: Object.fromEntries(switches.map(([id, isOn]) => [id, isOn === true])),
    gridConfig: { rows: count('rows'), cols: count('cols') },
  };
}

export const usePreviewSettingsStore = create<PreviewSettingsState>((set, get) => ({
  ...migratePreviewSettings(readJsonSetting(settingsKeys.cutPreviewSettings, isRecord, {})),
  toggleGuide: id => set({ activeGuide: get().activeGuide === id ? null : id }),
  setGridConfig: config => set({ gridConfig: { ...get().gridConfig, ...config } }),
  setOverlayVisibility: ({ overlayId, isVisible }) =>
    set({ overlays: { ...get().overlays, [overlayId]: isVisible } }),
  // An overlay without an entry counts as hidden, so its first toggle stores true.
  toggleOverlayVisibility: ({ overlayId }) =>
    get().setOverlayVisibility({ overlayId, isVisible: !get().overlays[overlayId] }),
}));

usePreviewSettingsStore.subscribe(({ activeGuide, overlays, gridConfig }) => {
  writeJsonSetting(settingsKeys.cutPreviewSettings, {
    state: { activeGuide, overlays, gridConfig },
    version,
  });
});

import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

/** In percent: the first three of the top row's width, the others of the page's height. */
const defaultSizes = { tools: 25, preview: 50, properties: 25, mainContent: 50, timeline: 50 };

type PanelSizes = typeof defaultSizes;
type PanelName = keyof PanelSizes;

const version = 2;

/** Earlier versions kept the sizes flat, some as "toolsPanel" and the like. */
function migratePanelSizes(state: unknown): PanelSizes {
  const stored = isRecord(state) ? state : {};
  const sizes = { ...defaultSizes };
  for (const name of Object.keys(sizes) as PanelName[]) {
    const size = isRecord(stored.panels) ? stored.panels[name] : (stored[name] ?? stored[`${name}Panel`]);
    if (typeof size === 'number') sizes[name] = size;
  }
  return sizes;
}

interface PanelSizesState {
  panels: PanelSizes;
  setPanel(change: { panel: PanelName; size: number }): void;
  setPanels(sizes: Partial<PanelSizes>): void;
  resetPanels(): void;
}

export const usePanelSizesStore = create<PanelSizesState>((set, get) => ({
  panels: migratePanelSizes(readJsonSetting(settingsKeys.cutPanelSizes, isRecord, {}).state),
  setPanel: ({ panel, size }) => get().setPanels({ [panel]: size }),
  setPanels(sizes) {
    const panels = { ...get().panels, ...sizes };
    set({ panels });
    writeJsonSetting(settingsKeys.cutPanelSizes, { state: { panels }, version });
  },
  resetPanels: () => get().setPanels(defaultSizes),
}));

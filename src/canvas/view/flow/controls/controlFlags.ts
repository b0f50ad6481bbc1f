import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

const keys = {
  isCollapsed: settingsKeys.canvasControlsCollapsed,
  showMiniMap: settingsKeys.canvasMiniMap,
  snapToGrid: settingsKeys.canvasSnapToGrid,
};

export const useControlFlags = create(() => ({
  isCollapsed: readSetting(keys.isCollapsed) === 'true',
  showMiniMap: readSetting(keys.showMiniMap) === 'true',
  snapToGrid: readSetting(keys.snapToGrid) === 'true',
}));

function setFlag(flag: keyof typeof keys, isOn: boolean) {
  writeSetting(keys[flag], String(isOn));
  useControlFlags.setState({ [flag]: isOn });
}

export const toggleCollapsed = () => setFlag('isCollapsed', !useControlFlags.getState().isCollapsed);

export const toggleSnapToGrid = () => setFlag('snapToGrid', !useControlFlags.getState().snapToGrid);

/** Answers whether it shows now. A collapsed bar opens for it. */
export function toggleMiniMap(): boolean {
  const { isCollapsed, showMiniMap } = useControlFlags.getState();
  const shows = isCollapsed || !showMiniMap;
  setFlag('showMiniMap', shows);
  setFlag('isCollapsed', false);
  return shows;
}

import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import type { WindowEvents } from '@/common/windowEvents';
import { setPendingImagePick } from '../items/imagePick';

export type PaneName = 'assets' | 'recipes' | 'toolbox';

function rememberedPane(): PaneName {
  const stored = readSetting(settingsKeys.assetLibraryPane);
  return stored === 'recipes' || stored === 'toolbox' ? stored : 'assets';
}

export const useLibraryWindow = create(() => ({ isOpen: false, pane: rememberedPane() }));

export function showPane(pane: PaneName): void {
  useLibraryWindow.setState({ pane });
  writeSetting(settingsKeys.assetLibraryPane, pane);
}

export function openLibrary(request?: WindowEvents['orvex_open_asset_library']): void {
  // A pick that the user left unanswered ends here, or it would swallow the next picture sent to the canvas.
  const isPick = request && 'pickFor' in request;
  setPendingImagePick(isPick ? { nodeId: request.nodeId, itemId: request.itemId } : undefined);
  if (!isPick && request?.pane === 'toolbox') showPane('toolbox');
  useLibraryWindow.setState({ isOpen: true });
}

/** Said after a save: the library opens where the new item lies, now or later. */
export function wayToSaved(pane: PaneName) {
  showPane(pane);
  return { wayOut: { label: '查看', go: () => openLibrary() }, duration: 5000 };
}

export const closeLibrary = () => useLibraryWindow.setState({ isOpen: false });

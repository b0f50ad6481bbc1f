import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';

/** Where the console stands and how large it is. */
export interface ConsoleLayout {
  barDock: 'left' | 'bottom';
  dockWidthPx: number;
  /** The zoom of the floating bar. */
  bottomBarScale: number;
  promptExpanded: boolean;
  /** The prompt is written in its own panel at the right edge. */
  promptFocusMode: boolean;
  miniMapRect: { left: number; right: number } | null;
}

const defaultDockWidth = 420;
const minDockWidth = 340;
const scales = [1, 1.1, 1.2, 0.8, 0.9];

/** Limits the docked console's width: at least half of the window stays canvas. */
const clampDockWidth = (width: number): number =>
  Math.round(Math.max(minDockWidth, Math.min(width, window.innerWidth / 2)));

function readLayout(): Omit<ConsoleLayout, 'miniMapRect'> {
  const scale = Number(readSetting(settingsKeys.consoleScale));
  return {
    barDock: readSetting(settingsKeys.consoleDock) === 'left' ? 'left' : 'bottom',
    dockWidthPx: clampDockWidth(Number(readSetting(settingsKeys.consoleDockWidth)) || defaultDockWidth),
    bottomBarScale: scales.includes(scale) ? scale : 1,
    promptExpanded: false,
    promptFocusMode: false,
  };
}

export const useConsoleLayout = create<ConsoleLayout>(() => ({ ...readLayout(), miniMapRect: null }));

const { getState, setState } = useConsoleLayout;

export const isDockedLeft = (layout: ConsoleLayout): boolean => layout.barDock === 'left';

export function toggleBarDock(): void {
  const barDock = isDockedLeft(getState()) ? 'bottom' : 'left';
  writeSetting(settingsKeys.consoleDock, barDock);
  setState({ barDock, ...(barDock === 'left' && { promptFocusMode: false }) });
}

export const resizeDock = (width: number): void => setState({ dockWidthPx: clampDockWidth(width) });

export function storeDockWidth(): void {
  writeSetting(settingsKeys.consoleDockWidth, String(getState().dockWidthPx));
}

export function resetDockWidth(): void {
  resizeDock(defaultDockWidth);
  writeSetting(settingsKeys.consoleDockWidth, String(defaultDockWidth));
  toast.info(`已恢复默认宽度 ${defaultDockWidth}px`, { position: 'above-bottombar' });
}

export function handleBottomBarScaleCycle(): void {
  const bottomBarScale = scales[(scales.indexOf(getState().bottomBarScale) + 1) % scales.length] ?? 1;
  writeSetting(settingsKeys.consoleScale, String(bottomBarScale));
  setState({ bottomBarScale });
}

export const togglePromptExpanded = (): void => setState(now => ({ promptExpanded: !now.promptExpanded }));

export const togglePromptFocusMode = (): void => setState(now => ({ promptFocusMode: !now.promptFocusMode }));

export const leavePromptFocus = (): void => setState({ promptFocusMode: false });

/** Gives the canvas back its room, so that the user sees the result arrive. */
export const leavePromptViews = (): void => setState({ promptExpanded: false, promptFocusMode: false });

/** Follows the window and the minimap. */
export function startConsoleLayout(): () => void {
  const fitWindow = () => resizeDock(getState().dockWidthPx);
  setState(readLayout());
  window.addEventListener('resize', fitWindow);
  const stopFollowing = onWindowEvent('orvex_minimap_rect', rect => setState({ miniMapRect: rect ?? null }));
  return () => {
    window.removeEventListener('resize', fitWindow);
    stopFollowing();
  };
}

/** The editor has a rail at either side. */
export const railWidth = 48;

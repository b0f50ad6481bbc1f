import { create } from 'zustand';
import { closeGenerationCard } from '@/canvas/nodes/generationCardStore';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';

interface ConsoleLockState {
  /** No automatic rule changes whether the console is collapsed. */
  locked: boolean;
  /** The user's own collapse or expand; null leaves it to the automatic rule. */
  manualCollapsed: boolean | null;
}

/** The console shares the lower canvas with a node's generation card. Unlocked, the two take turns. */
export interface ConsoleVisibility extends ConsoleLockState {
  isNodeCardOpen: boolean;
  /** The user is gathering references with Ctrl or Cmd. */
  autoShownBySelection: boolean;
  /** The user has turned to the console, or sent a recipe there. It lasts until the next plain selection. */
  engaged: boolean;
  /** A node's card lies where the console stands, which hides until that has gone. It may be locked all the same. */
  givesWay: boolean;
  /** The strip of node previews is put away while the console is collapsed. */
  stripHidden: boolean;
  /** Counts refusals; each one shakes the bar. */
  shakes: number;
}

export function readControlPanelLock(): ConsoleLockState {
  const stored = readSetting(settingsKeys.consoleLock) ?? '';
  if (['locked-shown', 'shown'].includes(stored)) return { locked: true, manualCollapsed: false };
  if (['locked-hidden', 'hidden', '1'].includes(stored)) return { locked: true, manualCollapsed: true };
  return { locked: false, manualCollapsed: null };
}

export const useConsoleVisibility = create<ConsoleVisibility>(() => ({
  ...readControlPanelLock(),
  isNodeCardOpen: false,
  autoShownBySelection: false,
  engaged: false,
  givesWay: false,
  stripHidden: false,
  shakes: 0,
}));

const { getState, setState } = useConsoleVisibility;

/** The selection is meant for the console, so no generation card opens for it. */
export const consoleKeepsSelection = (state: ConsoleVisibility): boolean =>
  state.autoShownBySelection || state.engaged;

export const isConsoleCollapsed = (state: ConsoleVisibility): boolean =>
  state.manualCollapsed ?? (state.isNodeCardOpen && !consoleKeepsSelection(state));

function refuse(): void {
  const { manualCollapsed, shakes } = getState();
  toast.warning(`中控台已锁定${manualCollapsed ? '隐藏' : '显示'}，请先点锁图标解锁`);
  setState({ shakes: shakes + 1 });
}

/** The canvas tells of every selection and click: whether Ctrl or Cmd was held, and how many nodes it concerns. */
export function updateControlPanelVisibility(additive: boolean, count: number): void {
  const state = getState();
  const { locked, manualCollapsed, autoShownBySelection, engaged } = state;
  if (additive) {
    if (count < 1) return;
    if (locked && manualCollapsed) refuse();
    else if (!locked && manualCollapsed !== null)
      setState({ autoShownBySelection: true, manualCollapsed: null });
    else if (!autoShownBySelection) setState({ autoShownBySelection: true });
  } else if (consoleKeepsSelection(state)) {
    setState({
      autoShownBySelection: false,
      engaged: false,
      ...(engaged && !locked && { manualCollapsed: null }),
    });
  }
}

/** A node's generation card tells when it comes and goes. */
export const setNodeCardOpen = (isNodeCardOpen: boolean): void => setState({ isNodeCardOpen });

/** Brings the console forward for something that was done in it or sent to it. */
export function engageConsole(): void {
  // A click on a result has opened it unseen, behind the node's own card. The console would give way to it at once.
  closeGenerationCard();
  setState(({ locked }) => (locked ? { engaged: true } : { engaged: true, manualCollapsed: null }));
}

/** Keeps the console open while the user changes the selection in it: it must not give way under his hand. */
export function holdConsole(): void {
  if (!isConsoleCollapsed(getState())) engageConsole();
}

export const setConsoleGivesWay = (givesWay: boolean): void => setState({ givesWay });

export function expandConsole(): void {
  const { locked, givesWay } = getState();
  if (locked && !givesWay) refuse();
  else engageConsole();
}

export function collapseConsole(): void {
  if (getState().locked) refuse();
  else setState({ manualCollapsed: true, engaged: false, autoShownBySelection: false });
}

export const toggleStrip = (): void => setState(({ stripHidden }) => ({ stripHidden: !stripHidden }));

export function toggleConsoleLock(): void {
  const state = getState();
  if (state.locked) {
    removeSetting(settingsKeys.consoleLock);
    setState({ locked: false, manualCollapsed: null });
    return;
  }
  const manualCollapsed = isConsoleCollapsed(state);
  writeSetting(settingsKeys.consoleLock, manualCollapsed ? 'locked-hidden' : 'locked-shown');
  setState({ locked: true, manualCollapsed });
}

/** A project that is opened shows its console, unless the user has locked it away. */
export function resetConsoleVisibility(): void {
  setState({ ...readControlPanelLock(), autoShownBySelection: false, engaged: false });
}

import { together } from '@/common/together';
import type { PromptTables } from '@/generation/prompt/records';
import { hasCameraSettings, hasPromptDecorations } from '@/generation/prompt/stylePrompt';
import type { ConsoleState } from '../records';
import { hasActiveSettings } from '../run/runChecks';
import { useConsole } from '../store';
import { isEmptyPresetId, presetFields, presetModules } from './dock/modules';
import { noChoices, type OptionChoices, shownChoices } from './records';
import { nameOfChoice } from './sources/mergedPrompts';
import { findSlashCommand, startOptionSources, useConsoleOptionSources } from './sources/optionSources';
import { clearStaleChoices, pendingFavoritesRefusal } from './sources/staleChoices';
import { readStoredChoices, storeChoices } from './storedChoices';

function dropStaleOptions(): void {
  const state = useConsole.getState();
  const cleared = clearStaleChoices(state, useConsoleOptionSources.getState());
  if (Object.keys(cleared).length > 0) {
    storeChoices(cleared);
    useConsole.setState(cleared);
  }
  if (state.activeQuickFunctionId && !findSlashCommand(state.activeQuickFunctionId)) {
    useConsole.setState({ activeQuickFunctionId: null });
  }
}

/** The console's choices as its panels show them. */
export const consoleChoices = (state: ConsoleState) => shownChoices(state, state.activeQuickFunctionId);

/** The names of what the advanced tray adds to each order. */
export function nameChoices(state: ConsoleState, tables: PromptTables): string {
  if (!hasActiveSettings(state)) return '';
  const presets = presetModules.map(module => {
    const id = state[presetFields[module]];
    return !isEmptyPresetId(id) && nameOfChoice(tables, module, id);
  });
  const looks = [...presets, hasCameraSettings(state.cameraSettings) && '相机'];
  const names = [
    ...(state.mode === 'TEXT' ? [] : looks),
    hasPromptDecorations(state.prefixSuffix) && '前后缀',
  ];
  return names.filter(Boolean).join('、');
}

/** Takes what the panels have chosen. Their function replaces one that a slash has called. */
export function changeChoices(change: Partial<OptionChoices>): void {
  useConsole.setState(change.viewMode === undefined ? change : { ...change, activeQuickFunctionId: null });
}

/** Sets the function that a slash has called, which replaces the panel's, or takes it off. */
export function setQuickFunction(activeQuickFunctionId: string | null): void {
  const { viewMode } = noChoices;
  useConsole.setState({ activeQuickFunctionId, viewMode });
  storeChoices({ viewMode });
}

/** Why the console's choices can't be sent yet; nothing when they can. */
export function currentOptionsRefusal(): string | undefined {
  const state = useConsole.getState();
  const describesPicture = state.mode === 'IMAGE' || state.mode === 'VIDEO';
  if (!describesPicture || state.taskType === 'LIP_SYNC') return undefined;
  const functionPrompt = findSlashCommand(state.activeQuickFunctionId)?.prompt;
  return pendingFavoritesRefusal({ ...state, functionPrompt }, useConsoleOptionSources.getState());
}

const presetChoices = ['filmFilter', 'style', 'viewMode', 'activeQuickFunctionId'] as const;

/** Restores the last choices, and drops each one whose option is gone, however it came. Answers how to stop. */
export function startConsoleOptions(): () => void {
  const stop = together(
    startOptionSources(),
    useConsoleOptionSources.subscribe(dropStaleOptions),
    useConsole.subscribe((now, before) => {
      if (presetChoices.some(field => now[field] !== before[field])) dropStaleOptions();
    }),
  );
  useConsole.setState(readStoredChoices());
  return stop;
}

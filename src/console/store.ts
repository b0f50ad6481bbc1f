import type { RefObject } from 'react';
import { create } from 'zustand';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { DEFAULT_IMAGE_MODEL } from '@/models/definitions/modelLists';
import { noChoices } from './options/records';
import type { ConsoleMenu, ConsoleState } from './records';

/** The state in which no option adds anything to the prompt. */
export const noOptions = {
  activeQuickFunctionId: null,
  ...noChoices,
} satisfies Partial<ConsoleState>;

/** The console as a project finds it. */
export function freshConsole(): ConsoleState {
  return {
    prompt: '',
    mentionedAssets: [],
    orderedPrompt: undefined,
    selectedApiProvider: 'parlo',
    mode: 'IMAGE',
    modelId: DEFAULT_IMAGE_MODEL,
    taskType: null,
    places: {},
    takenOff: 0,
    firstFrameIndex: 0,
    lastFrameIndex: 1,
    config: defaultGenerationConfig,
    ...noOptions,
    omniStoryboardShots: [],
    focusCrops: [],
    tabLocked: false,
    activeMenu: null,
    advOpen: false,
    reusedTemplateIds: [],
  };
}

/**
 * The user's settings in the console. Views select the few fields that they show, so that a key press redraws the
 * prompt alone. Values that follow from these fields and the canvas's selection stand in `useReferences`.
 */
export const useConsole = create<ConsoleState>(freshConsole);

/** The prompt's input while the console is on screen. */
export const promptInputRef: RefObject<HTMLTextAreaElement | null> = { current: null };

/** Opens and closes one of the control row's menus. Opening it closes the others. */
export function useConsoleMenu(menu: ConsoleMenu) {
  const open = useConsole(state => state.activeMenu === menu);
  function onOpenChange(shouldOpen: boolean) {
    if (shouldOpen || useConsole.getState().activeMenu === menu)
      useConsole.setState({ activeMenu: shouldOpen ? menu : null });
  }
  return { open, onOpenChange };
}

/** The size that the mode goes by. */
export const currentResolutionOf = ({ mode, config }: Pick<ConsoleState, 'mode' | 'config'>): string =>
  mode === 'VIDEO' ? config.videoSize : config.imageSize;

/*
 * Resets the console in two steps: first the options and the prompt's generated parts in the
 * store, then the model with its parameters. The cleared choices are also stored, and the
 * remembered prompt width is removed.
 */
import { removeSetting, settingsKeys } from '@/common/settings';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { getDefaultGenerationParams } from '@/generation/catalogue/settings/resolveModelParams';
import { ratioFields } from '@/generation/catalogue/settings/valuePickers';
import { movementInPrompt } from '@/generation/shots/movementText';
import { isStoryboardText } from '@/generation/shots/storyboard';
import { toast } from '@/kit/dialogs/toast';
import { availableModelIds } from '../model/availableModels';
import { selectModel, updateConfig } from '../model/modelState';
import { replaceMovementText } from '../movement/movementRules';
import { flushPromptEditor } from '../prompt/editor/mirror';
import type { ConsoleState } from '../records';
import { noOptions, promptInputRef, useConsole } from '../store';
import { noChoices } from './records';
import { storeChoices } from './storedChoices';

/** The storyboard and the movement designer have written their texts into the prompt. What the user typed stays. */
function typedPrompt({ prompt, omniStoryboardShots: shots }: ConsoleState): string {
  // A storyboard's text is the whole prompt, so nothing remains. A movement's text is only a part,
  // and is cut out below.
  if (shots.length > 0 && isStoryboardText(prompt, shots)) return '';
  const movement = movementInPrompt(prompt);
  return movement ? replaceMovementText(prompt, movement.text, '') : prompt;
}

/** Puts the options, the model and its parameters back to their start. One undo brings them back. */
export function resetConsole(): void {
  // Must come first: `typedPrompt` reads the prompt from the store, which may lack the editor's
  // latest input.
  flushPromptEditor(promptInputRef.current);
  useConsole.setState(state => ({
    ...noOptions,
    prompt: typedPrompt(state),
    omniStoryboardShots: [],
    advOpen: false,
    tabLocked: false,
  }));
  storeChoices(noChoices);
  removeSetting(settingsKeys.promptFocusWidth);

  // The first available model is taken; if none is available, the present one stays.
  const { selectedApiProvider, mode, modelId: present } = useConsole.getState();
  const [modelId = present] = availableModelIds(selectedApiProvider, mode);
  selectModel(modelId);
  // Later entries win: the model's defaults override the general ones, and the automatic ratio
  // overrides both.
  updateConfig({
    ...defaultGenerationConfig,
    ...getDefaultGenerationParams(modelId, mode),
    ...ratioFields('auto'),
  });
  toast.success('已重置中控台配置');
}

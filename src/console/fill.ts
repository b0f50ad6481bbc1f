import type { ConsoleFill } from '@/generation/launch/reuse/recipeEvents';
import { choiceOfModel, handleModeSelect, updateConfig } from './model/modelState';
import { setPrompt } from './prompt/controller';
import { placePromptCaret } from './prompt/editor/mirror';
import { replaceRange } from './prompt/text/edits';
import { keepTaskTypeOnce, settleReferences } from './references/settle';
import { engageConsole } from './shell/visibility';
import { promptInputRef, useConsole } from './store';

/** Takes over what a node, a template or a tool has sent to the console. */
export function fillConsole({ modelId, mode, config, ...fields }: ConsoleFill): void {
  // A selection that was just made starts the frames afresh: given ones come after that.
  settleReferences();
  const choice = choiceOfModel(modelId);
  if (!choice && mode) handleModeSelect(mode);
  if (fields.taskType) keepTaskTypeOnce();
  useConsole.setState({ ...fields, ...choice });
  if (config) updateConfig(config);
  // The console takes over only after a selection that may follow, which would lead to a node's card.
  queueMicrotask(engageConsole);
}

/** Writes at the prompt's caret, and leaves the caret behind the text. */
export function insertIntoPrompt(text: string): void {
  const { prompt } = useConsole.getState();
  const input = promptInputRef.current;
  const { selectionStart: start, selectionEnd: end } = input ?? {
    selectionStart: prompt.length,
    selectionEnd: prompt.length,
  };
  const { value, cursorPosition } = replaceRange(prompt, { start, end }, text);
  placePromptCaret(input, cursorPosition);
  setPrompt(value);
  queueMicrotask(engageConsole);
}

/** Waits until a collapsed console has come back: what is hidden takes no focus. */
export function focusPrompt(): void {
  requestAnimationFrame(() =>
    requestAnimationFrame(() => promptInputRef.current?.focus({ preventScroll: true })),
  );
}

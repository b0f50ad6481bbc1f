/*
 * Turns key presses on the window into canvas commands. Each press is first matched to a command;
 * only when there is one is the browser's own action prevented and the command run, so other keys
 * keep their usual effect.
 */
import { deleteSelection } from '@/canvas/model/commands/deleteNodes';
import { undoRouter } from '@/canvas/model/openHistory';
import { handleGroupSelected, handleUngroup } from '@/canvas/view/flow/grouping/groupCommands';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { saveCurrentProject } from '@/projects/services';

/** The selected nodes are the console's references: a Backspace on one of its buttons must not delete them. */
const isInConsoleOrMenu = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-control-history-root], [data-popovers]') !== null;

function commandFor({ key, ctrlKey, metaKey, shiftKey, target }: KeyboardEvent): (() => unknown) | undefined {
  // With Shift held the key arrives as "Z", so it is lowered before it is compared.
  const chord = ctrlKey || metaKey ? key.toLowerCase() : undefined;
  // Saving stands before the checks below, so it also works from a text field or with a modal
  // open.
  if (chord === 's') return saveCurrentProject;
  if (isTypingTarget(target) || isInConsoleOrMenu(target) || isAnyModalOpen()) return undefined;
  if (chord === 'z') return shiftKey ? undoRouter.handleRedo : undoRouter.handleUndo;
  if (chord === 'y') return undoRouter.handleRedo;
  if (chord === 'g') return shiftKey ? handleUngroup : handleGroupSelected;
  return key === 'Delete' || key === 'Backspace' ? deleteSelection : undefined;
}

export function listenToCanvasKeys(): () => void {
  function handleKey(event: KeyboardEvent) {
    // While an input method composes a text, its keys belong to that text and give no command.
    const command = !isComposingKey(event) && commandFor(event);
    if (!command) return;
    event.preventDefault();
    command();
  }
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}

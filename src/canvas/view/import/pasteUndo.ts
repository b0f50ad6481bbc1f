import { undoRouter } from '@/canvas/model/openHistory';
import { holdsText } from '@/kit/holdsText';
import { historyCommandOf } from '@/kit/keys';
import { runAction } from '../commands/keys/shortcuts';

/*
 * A prompt has an undo of its own. What was pasted past it to the canvas is the latest step all the same, so undo and redo
 * mean that until the user goes on.
 */

/** The canvas's last step before each of these pastes. */
let pastes: unknown[] = [];
let takenBack: unknown[] = [];

export function notePaste(): void {
  pastes.push(undoRouter.canvasHistory.at(-1));
  takenBack = [];
}

function goOn(): void {
  pastes = [];
  takenBack = [];
}

function stepPaste(event: KeyboardEvent): void {
  const command = historyCommandOf(event);
  if (!command) {
    if (!event.ctrlKey && !event.metaKey && event.key !== 'Shift') goOn();
    return;
  }
  const [from, to] = command === 'undo' ? [pastes, takenBack] : [takenBack, pastes];
  // A paste may have been refused.
  if (from.length === 0 || (command === 'undo' && from.at(-1) === undoRouter.canvasHistory.at(-1))) return;
  to.push(from.pop());
  event.preventDefault();
  event.stopPropagation();
  runAction(command);
}

/** A prompt takes these words itself. */
function takeWords({ clipboardData }: ClipboardEvent): void {
  if (clipboardData && holdsText(clipboardData)) goOn();
}

export function listenForPasteUndo(signal: AbortSignal): void {
  window.addEventListener('keydown', stepPaste, { signal, capture: true });
  window.addEventListener('paste', takeWords, { signal, capture: true });
  for (const name of ['pointerdown', 'beforeinput', 'cut'])
    window.addEventListener(name, goOn, { signal, capture: true });
}

/*
 * Maps key presses on the window to saving, undo, redo and deletion, and returns the function that
 * stops listening.
 */
import { undoRouter } from '@/canvas/model/openHistory';
import { canvasCommands } from './commands';

/** Text fields keep their own keys, and dialogs stand before the canvas. */
const elsewhere = 'input, textarea, [contenteditable], [role=dialog]';

export function listenToCanvasKeys(onSave: () => void): () => void {
  function commandFor(event: KeyboardEvent): (() => void) | undefined {
    const isCommand = event.ctrlKey || event.metaKey;
    // Shift turns the key into "Z", so without lowercasing Ctrl+Shift+Z would never reach redo.
    const key = event.key.toLowerCase();
    // Comes before the test for text fields, so saving also works while the user types.
    if (isCommand && key === 's') return onSave;
    if (event.target instanceof Element && event.target.closest(elsewhere)) return undefined;
    if (isCommand && key === 'z') return event.shiftKey ? undoRouter.handleRedo : undoRouter.handleUndo;
    if (isCommand && key === 'y') return undoRouter.handleRedo;
    return key === 'delete' || key === 'backspace' ? canvasCommands.removeSelected : undefined;
  }
  function handleKey(event: KeyboardEvent) {
    const command = commandFor(event);
    // Without a command the browser's default stays, so typing in a field goes on.
    if (!command) return;
    event.preventDefault();
    command();
  }
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}

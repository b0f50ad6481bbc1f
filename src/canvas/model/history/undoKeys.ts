import { isComposingKey } from '@/kit/keys';
import { keyOwner } from '@/kit/turns';

const isInside = (target: EventTarget | null, root: string) =>
  target instanceof Element && (target.closest(root) ?? keyOwner(target)?.closest(root)) != null;

/** Takes the keys of undo and redo that are pressed inside an element that matches `root`. Answers how to stop. */
export function listenToUndoKeys(root: string, history: { undo(): void; redo(): void }): () => void {
  function take(event: KeyboardEvent) {
    const { target, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (event.defaultPrevented || isComposingKey(event) || !(ctrlKey || metaKey) || altKey) return;
    const key = event.key.toLowerCase();
    if ((key !== 'z' && key !== 'y') || !isInside(target, root)) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'z' && !shiftKey) history.undo();
    else history.redo();
  }
  document.addEventListener('keydown', take, true);
  return () => document.removeEventListener('keydown', take, true);
}

import { historyCommandOf, isUntyped, takesText } from '@/kit/keys';
import { keyOwner, placeOfUser } from '@/kit/turns';

const isInside = (target: EventTarget | null, root: string) =>
  [placeOfUser(target), keyOwner(target)].some(place => place?.closest(root));

/** A name, say, has an undo of its own until it is taken. */
const isOwnField = (target: EventTarget | null, root: string) =>
  target instanceof HTMLInputElement && takesText(target) && !target.matches(root);

/**
 * Takes the keys of undo and redo that are pressed inside an element that matches `root`. An input belongs to the history
 * only where it is itself the root. Answers how to stop.
 */
export function listenToUndoKeys(root: string, history: { undo(): void; redo(): void }): () => void {
  function take(event: KeyboardEvent) {
    const { target } = event;
    const command = event.defaultPrevented ? undefined : historyCommandOf(event);
    if (!command || isUntyped(target) || isOwnField(target, root) || !isInside(target, root)) return;
    event.preventDefault();
    event.stopPropagation();
    history[command]();
  }
  document.addEventListener('keydown', take, true);
  return () => document.removeEventListener('keydown', take, true);
}

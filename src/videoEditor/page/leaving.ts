import { isReloadKey, leaveFocusedField, listenToKeysLast } from '@/kit/keys';
import { reasonToStayOpen } from '../bridge/activities';
import type { EditorCore } from '../core/EditorCore';
import { toast } from '../ui/toast';

/** True while long work runs that would be lost with the page; the user is told which. */
export function refuseToLeave(): boolean {
  const reason = reasonToStayOpen();
  if (reason) toast.warning(reason, { id: 'close-refused' });
  return reason !== undefined;
}

/** The whole window loads anew, and the studio around the editor asks what else would be lost. */
const studioHoldsReload = () =>
  window.parent !== window &&
  !window.parent.document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true }),
  );

/** Keeps the browser from dropping the page with unsaved edits or running work. Answers how to stop. */
export function guardAgainstUnload(save: Pick<EditorCore['save'], 'getIsDirty'>): () => void {
  function askFirst(event: BeforeUnloadEvent) {
    if (!save.getIsDirty() && !reasonToStayOpen()) return;
    event.preventDefault();
    event.returnValue = '';
  }
  // The studio's own window reloads without that question, and leaves no time for a save.
  function holdReload(event: KeyboardEvent) {
    if (event.defaultPrevented || !isReloadKey(event)) return;
    leaveFocusedField();
    if (refuseToLeave() || save.getIsDirty() || studioHoldsReload()) event.preventDefault();
  }
  window.addEventListener('beforeunload', askFirst);
  // The user may have given these keys another meaning.
  const stopHolding = listenToKeysLast(holdReload);
  return () => {
    window.removeEventListener('beforeunload', askFirst);
    stopHolding();
  };
}

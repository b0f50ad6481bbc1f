import { isUnderDialog } from '@/kit/overlays/overlayStack';

/**
 * The editor hears keys only while its frame has the focus. It gets it back when a press on a bar above has left it
 * with nobody or with the workbench around it, when a dialog ends that was opened from there, and when Tab leads to a
 * control of the canvas that the editor covers. Under a dialog it hears none. Answers how to stop.
 */
export function keepKeysInFrame(frame: HTMLIFrameElement): () => void {
  let hasDialog = false;
  function takeLostFocus() {
    if (isUnderDialog()) return;
    const { activeElement } = document;
    if (activeElement === document.body || activeElement === frame.closest('section')) frame.focus();
  }
  /** A dialog hands the focus back to what has opened it, which was only pressed for that. */
  async function takeFocusOfDialog() {
    const hadDialog = hasDialog;
    // Some are still on the page while they do that.
    await undefined;
    hasDialog = isUnderDialog();
    if (hadDialog && !hasDialog) frame.focus();
  }
  function takeCoveredFocus({ target }: FocusEvent) {
    if (!(target instanceof Element) || target === frame) return;
    const { x, y, width, height } = target.getBoundingClientRect();
    const onTop = document.elementFromPoint(x + width / 2, y + height / 2);
    const workbench = frame.closest('section');
    if (workbench?.contains(onTop) && !workbench.contains(target)) frame.focus();
  }
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('pointerup', takeLostFocus, { signal });
  window.addEventListener('keyup', takeLostFocus, { signal });
  window.addEventListener('focusin', takeFocusOfDialog, { signal });
  window.addEventListener('focusin', takeCoveredFocus, { signal });
  return () => listening.abort();
}

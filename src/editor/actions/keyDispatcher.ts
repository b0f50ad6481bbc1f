import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { invokeAction } from './actionRegistry';
import type { EditorAction } from './editorActions';
import { useKeybindingsStore } from './keybindingsStore';
import { getKeybindingString } from './keyStrings';

function isSuspended(): boolean {
  const { isLoadingProject, isRecording } = useKeybindingsStore.getState();
  return isLoadingProject || isRecording || isAnyOverlayOpen();
}

/** Afterwards, so that the field's own Escape still finds it focused. */
function leaveField(field: HTMLElement): void {
  setTimeout(() => document.activeElement === field && field.blur());
}

/**
 * Turns keys into actions, and answers how to stop. A key has one effect: a control or a listener that takes it
 * (by preventing its default) keeps it from the shortcuts.
 */
export function startKeyDispatcher({ canPaste }: { canPaste: () => boolean }): () => void {
  let pending: { event: KeyboardEvent; action: EditorAction } | undefined;

  /** Decides before anyone else sees the key: by the time it has gone round, it may have closed a dialog or left a field. */
  function lookUp(event: KeyboardEvent) {
    if (isSuspended() || isComposingKey(event)) return;
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && isTypingTarget(focused)) {
      if (event.key === 'Escape') leaveField(focused);
      return;
    }
    const action = useKeybindingsStore.getState().keybindings.get(getKeybindingString(event) ?? '');
    // With nothing copied here, the key is left to paste files from the system.
    if (!action || (action === 'paste-copied' && !canPaste())) return;
    pending = { event, action };
    // Added anew, which makes it the very last listener.
    window.removeEventListener('keydown', dispatch);
    window.addEventListener('keydown', dispatch);
  }

  function dispatch(event: KeyboardEvent) {
    if (pending?.event !== event || event.defaultPrevented) return;
    event.preventDefault();
    invokeAction(pending.action, undefined, 'keypress');
  }

  window.addEventListener('keydown', lookUp, true);
  return () => {
    window.removeEventListener('keydown', lookUp, true);
    window.removeEventListener('keydown', dispatch);
  };
}

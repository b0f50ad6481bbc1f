import { historyCommandOf, isComposingKey, isTypingTarget, isUntyped, selectsInterface } from '@/kit/keys';
import { isAnyModalOpen, isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { placeOfUser, startTurns } from '@/kit/turns';
import { useExportDialogStore } from '../export/exportDialogStore';
import { invokeAction } from './actionRegistry';
import { type ActionCategory, type EditorAction, getActionDefinition } from './editorActions';
import { useKeybindingsStore } from './keybindingsStore';
import { getKeybindingString, isTextField } from './keyStrings';

const SYSTEM_PASTE_KEY = 'ctrl+v';

let keptCategories: readonly ActionCategory[] = [];

/** For a popover whose work is judged on the running film: these keys go on working under it. Answers how to end that. */
export function keepKeysUnderPopover(categories: readonly ActionCategory[]): () => void {
  keptCategories = categories;
  return () => {
    keptCategories = [];
  };
}

/** A panel that floats over the editor has the keys until somebody clicks elsewhere. Under it, the film still plays. */
const keptUnderPanel: readonly ActionCategory[] = ['playback', 'navigation', 'controls', 'history'];

/** Whether a key that means an action now belongs to something else. */
export function isSuspended(action: EditorAction): boolean {
  const { isLoadingProject, isRecording } = useKeybindingsStore.getState();
  // Stored keys may name an action that this editor doesn't know.
  const category = getActionDefinition({ action })?.category;
  const isInPanel = placeOfUser(document.activeElement)?.closest('[role="dialog"]') != null;
  // The system's dialog for the film's place needs a moment to open.
  const isPickingPlace = useExportDialogStore.getState().stage === 'picking';
  return (
    isLoadingProject ||
    isRecording ||
    isPickingPlace ||
    (isInPanel && !keptUnderPanel.includes(category)) ||
    (keptCategories.includes(category) ? isAnyModalOpen() : isAnyOverlayOpen())
  );
}

/** The browser moves a slider by these keys without preventing their default. */
function movesSlider({ target, key }: KeyboardEvent): boolean {
  return target instanceof HTMLInputElement && target.type === 'range' && /^(Arrow|Home|End)/.test(key);
}

/** Afterwards, so that the field's own Escape still finds it focused. */
function leaveField(field: HTMLElement): void {
  setTimeout(() => document.activeElement === field && field.blur());
}

/**
 * Turns keys into actions, and answers how to stop. A key has one effect: a control or a listener that takes it
 * (by preventing its default) keeps it from the shortcuts.
 */
export function startKeyDispatcher(): () => void {
  let pending: { event: KeyboardEvent; action: EditorAction } | undefined;
  /** Enter presses a button that Tab has led to. On one that has only been clicked, it stays a shortcut. */
  let isTabbing = false;
  const endTabbing = () => {
    isTabbing = false;
  };

  /** Decides before anyone else sees the key: by the time it has gone round, it may have closed a dialog or left a field. */
  function lookUp(event: KeyboardEvent) {
    if (isComposingKey(event)) return;
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && isTypingTarget(focused) && event.key === 'Escape') {
      if (!isAnyOverlayOpen()) leaveField(focused);
      return;
    }
    isTabbing ||= event.key === 'Tab';
    if (isTabbing && event.key === 'Enter' && focused instanceof HTMLButtonElement) return;
    const isUndone = isUntyped(focused) && historyCommandOf(event);
    if ((isTextField(focused) && !isUndone) || movesSlider(event)) return;
    const key = getKeybindingString(event) ?? '';
    const action = useKeybindingsStore.getState().keybindings.get(key);
    if (!action || isSuspended(action)) {
      if (selectsInterface(event)) event.preventDefault();
      return;
    }
    // The system's own key goes on as a paste event, which may bring files. That one calls the action without them.
    if (action === 'paste-copied' && key === SYSTEM_PASTE_KEY) return;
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
  window.addEventListener('pointerdown', endTabbing, true);
  const endTurns = startTurns();
  return () => {
    endTurns();
    window.removeEventListener('pointerdown', endTabbing, true);
    window.removeEventListener('keydown', lookUp, true);
    window.removeEventListener('keydown', dispatch);
  };
}

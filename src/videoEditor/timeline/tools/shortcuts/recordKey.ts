import { type EditorAction, getActionDefinition } from '../../../actions/editorActions';
import { useKeybindingsStore } from '../../../actions/keybindingsStore';
import { toast } from '../../../ui/toast';

/** The key becomes the action's only one, unless another action has it. */
function rebind(action: EditorAction, key: string): void {
  const store = useKeybindingsStore.getState();
  const conflict = store.validateKeybinding({ key, action });
  if (conflict) {
    // Stored keys may name an action that this editor doesn't know.
    const owner = getActionDefinition({ action: conflict.existingAction })?.description;
    toast.error(`按键「${key}」已绑定给「${owner ?? conflict.existingAction}」`);
    return;
  }
  for (const old of store.getKeybindingsForAction(action)) store.removeKeybinding(old);
  store.updateKeybinding({ key, action });
}

/** Takes the next key for the action; a click gives up. Answers how to stop listening. */
export function recordKey(action: EditorAction, onDone: () => void): () => void {
  const { setIsRecording, getKeybindingString } = useKeybindingsStore.getState();
  const listening = new AbortController();
  // Listens before all others, or Escape would close the dialog.
  const options = { capture: true, signal: listening.signal };

  function takeKey(event: KeyboardEvent) {
    event.preventDefault();
    event.stopPropagation();
    const key = getKeybindingString(event);
    if (!key) return;
    rebind(action, key);
    onDone();
  }

  function giveUp(event: MouseEvent) {
    if (event.target instanceof Element && event.target.closest('[data-shortcut-keys]'))
      event.stopPropagation();
    onDone();
  }

  window.addEventListener('keydown', takeKey, options);
  window.addEventListener('click', giveUp, options);
  setIsRecording(true);
  return () => {
    listening.abort();
    setIsRecording(false);
  };
}

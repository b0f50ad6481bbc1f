import { isComposingKey, nameOfChord, takesText } from '@/kit/keys';
import { isUnderDialog } from '@/kit/overlays/overlayStack';
import type { EditorSession } from '../editorSession';

/** Handles the editor's shortcuts, except in fields and texts. Answers how to stop. */
export function listenToEditorKeys(session: EditorSession): () => void {
  const commands: Record<string, () => unknown> = {
    'mod+z': () => session.handleHistory('undo'),
    'mod+shift+z': () => session.handleHistory('redo'),
    'mod+y': () => session.handleHistory('redo'),
    'mod+c': session.copy,
    'mod+v': session.paste,
    delete: session.handleDelete,
    backspace: session.handleDelete,
  };

  function press(event: KeyboardEvent) {
    const name = nameOfChord(event);
    const takesBackText = name === 'mod+z' && session.awaitsWords();
    if (isUnderDialog() || isComposingKey(event) || (takesText(event.target) && !takesBackText)) return;
    if (session.state.getState().busy) return;
    const command = commands[name];
    // If `letGo` has nothing to do, Escape goes on and closes the editor.
    if (name === 'escape' ? !session.letGo() : !command) return;
    event.preventDefault();
    event.stopPropagation();
    void command?.();
  }
  // In the capture phase, so that it comes before the dialog's own Escape.
  window.addEventListener('keydown', press, true);
  return () => window.removeEventListener('keydown', press, true);
}

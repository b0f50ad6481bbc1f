import { isComposingKey, nameOfChord, takesText } from '@/kit/keys';
import { isUnderDialog } from '@/kit/overlays/overlayStack';
import { RETOUCH_TOOLS } from '../records';
import type { RetouchScene } from '../scene/openScene';

/** Handles the canvas's shortcuts while the focus is in `panel`, but not in a field or text. Answers how to stop. */
export function listenToSceneKeys(scene: RetouchScene, panel: Element): () => void {
  const commands: Record<string, () => unknown> = {
    'mod+z': scene.undo,
    'mod+shift+z': scene.redo,
    'mod+y': scene.redo,
    'mod+c': scene.copy,
    delete: scene.deleteSelection,
    backspace: scene.deleteSelection,
    ...Object.fromEntries(RETOUCH_TOOLS.map(({ id, key }) => [key.toLowerCase(), () => scene.setTool(id)])),
  };

  function press(event: KeyboardEvent) {
    const { target } = event;
    const isOurs = target === document.body || (target instanceof Element && panel.contains(target));
    if (!isOurs || isUnderDialog() || isComposingKey(event) || takesText(target)) return;
    const isFraming = scene.state.getState().framing !== undefined;
    const name = nameOfChord(event);
    let command = isFraming ? undefined : commands[name];
    if (name === 'escape') {
      if (isFraming) command = scene.cancelFrame;
      // If `letGo` has nothing to do, Escape goes on and closes the panel.
      else if (scene.letGo()) command = () => {};
    }
    if (name === ' ' && !(target instanceof Element && target.closest('button, input'))) {
      command = () => scene.viewport.holdSpace(true);
    }
    if (!command) return;
    event.preventDefault();
    event.stopPropagation();
    if (!event.repeat || name !== ' ') void command();
  }

  const listening = new AbortController();
  const { signal } = listening;
  // In the capture phase, so that it comes before the dialog's own Escape.
  window.addEventListener('keydown', press, { signal, capture: true });
  window.addEventListener('keyup', ({ key }) => key === ' ' && scene.viewport.holdSpace(false), { signal });
  window.addEventListener(
    'blur',
    () => {
      scene.viewport.holdSpace(false);
      scene.forgetCopy();
    },
    { signal },
  );
  return () => listening.abort();
}

import { useEffect } from 'react';
import type { UndoAvailability } from '@/canvas/model/events';
import { undoRouter } from '@/canvas/model/openHistory';
import { chordOf } from '@/canvas/view/commands/keys/chords';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';

/** Undo and redo act on what is marked on a picture while a tool is open, by their keys and buttons alike. */
export function useToolSteps(
  step: (direction: 'undo' | 'redo') => void,
  { canUndo, canRedo }: UndoAvailability = { canUndo: false, canRedo: false },
): void {
  useEffect(() => undoRouter.lendTo({ canUndo, canRedo, step }), [canUndo, canRedo, step]);
  useEffect(() => {
    // Here also from the tool's own panels, whose keys the canvas doesn't take.
    function press(event: KeyboardEvent) {
      if (isComposingKey(event) || isTypingTarget(event.target) || isAnyModalOpen()) return;
      const action = shortcutKeymapStore.actionOf(chordOf(event));
      if (action !== 'undo' && action !== 'redo') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      step(action);
    }
    window.addEventListener('keydown', press, true);
    return () => window.removeEventListener('keydown', press, true);
  }, [step]);
}

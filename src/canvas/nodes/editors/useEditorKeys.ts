import { useEffect, useEffectEvent } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { chordOf } from '@/canvas/view/commands/keys/chords';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { redo, undo } from './drawing/drawingHistory';
import type { ImageEditApi } from './editApi';

const takesText = (target: EventTarget | null) =>
  isTypingTarget(target) && !(target instanceof HTMLInputElement && target.type === 'range');

/** While the user is at an editor, its node is neither deleted nor undone from under it: those keys are the editor's. */
export function useEditorKeys(nodeId: string, api: ImageEditApi | undefined): void {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const isElsewhere = openDocument.selectedNodeIds.some(id => id !== nodeId) || isAnyModalOpen();
    if (!api || isElsewhere || isComposingKey(event) || takesText(event.target)) return;
    const action = shortcutKeymapStore.actionOf(chordOf(event));
    if (action !== 'undo' && action !== 'redo' && action !== 'delete') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (action !== 'delete' && !api.saving) api.change(action === 'undo' ? undo : redo);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    window.addEventListener('keydown', listener, true);
    return () => window.removeEventListener('keydown', listener, true);
  }, []);
}

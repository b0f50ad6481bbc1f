import { useEffect, useEffectEvent, useRef } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { chordOf } from '@/canvas/view/commands/keys/chords';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { isComposingKey, takesText } from '@/kit/keys';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { redo, undo } from './drawing/drawingHistory';
import type { ImageEditApi } from './editApi';
import { imageEditStore } from './editState';

/**
 * While the user is at an editor, its node is neither deleted nor undone from under it: those keys are the editor's. What
 * was deleted since the editor was last used is undone first.
 */
export function useEditorKeys(nodeId: string, api: ImageEditApi | undefined): void {
  const state = imageEditStore(editors => editors[nodeId]);
  const present = useRef(openDocument.nodeIds);
  useEffect(() => {
    if (state) present.current = openDocument.nodeIds;
  }, [state]);

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const hasDeleted = present.current.some(id => !openDocument.node(id));
    const isElsewhere = openDocument.selectedNodeIds.some(id => id !== nodeId) || isAnyModalOpen();
    if (!api || isElsewhere || isComposingKey(event) || takesText(event.target)) return;
    const action = shortcutKeymapStore.actionOf(chordOf(event));
    if (action !== 'undo' && action !== 'redo' && action !== 'delete') return;
    if (hasDeleted && action !== 'delete') return;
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

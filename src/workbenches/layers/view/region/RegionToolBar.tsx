import { Layers, Redo2, Undo2, X } from 'lucide-react';
import { useEffect } from 'react';
import { BarSeparator, BarText, FloatingBar, NodeToolbarButton } from '@/canvas/nodes/toolbar/barPieces';
import { chordOf } from '@/canvas/view/commands/keys/chords';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { exitRegionTool, layerSplitRegionStore, redoRegions, undoRegions } from './regions';

/** Undo and redo act on the boxes while the tool is open: the canvas must not change under them. */
function useUndoKeys() {
  useEffect(() => {
    function press(event: KeyboardEvent) {
      if (isComposingKey(event) || isTypingTarget(event.target)) return;
      const action = shortcutKeymapStore.actionOf(chordOf(event));
      if (action !== 'undo' && action !== 'redo') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (action === 'undo') undoRegions();
      else redoRegions();
    }
    window.addEventListener('keydown', press, true);
    return () => window.removeEventListener('keydown', press, true);
  }, []);
}

export function RegionToolBar() {
  useUndoKeys();
  const { past, future } = layerSplitRegionStore();
  return (
    <FloatingBar label="图层分离">
      <NodeToolbarButton icon={X} name="退出图层分离" tip="退出" onClick={exitRegionTool} />
      <BarSeparator />
      <Layers size={16} aria-hidden />
      <BarText isTitle>图层分离</BarText>
      <BarSeparator />
      <NodeToolbarButton icon={Undo2} name="撤销" disabled={past.length === 0} onClick={undoRegions} />
      <NodeToolbarButton icon={Redo2} name="恢复" disabled={future.length === 0} onClick={redoRegions} />
    </FloatingBar>
  );
}

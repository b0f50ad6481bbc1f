/*
 * Shows the canvas toolbar, which adds a text, undoes, redoes and deletes the selection. The
 * buttons act on the shared document and undo router, not on props, so the toolbar can stand
 * anywhere in the editor. Two subscriptions keep the buttons' disabled states current: one to the
 * readonly state, one to the window event that announces a change of the undo state.
 */
import { Redo2, Trash2, Type, Undo2 } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { deleteSelection } from '@/canvas/model/commands/deleteNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './basics.module.css';

const followUndo = (listener: () => void) => onWindowEvent('orvex_undo_state', listener);

function addText() {
  const { nodes, selectedNodeIds } = openDocument;
  // The node selected last is the anchor; with an empty selection `at(-1)` gives undefined.
  const position = placeInView({ nodes, anchorId: selectedNodeIds.at(-1), block: newNodeSize });
  const node = buildContentNode(position, { mode: 'TEXT', status: 'idle', prompt: '' });
  addToCanvas({ nodes: [node], select: true });
}

export function BasicTools() {
  const isReadonly = useSyncExternalStore(subscribeToReadonly, peekCanvasReadonly);
  // The event only says that something changed; the state itself is read from the router. React
  // compares these answers by identity, so the router must hand out the same object until
  // something changes, or the toolbar would render without end.
  const { canUndo, canRedo } = useSyncExternalStore(followUndo, () => undoRouter.availability);
  return (
    <div className={styles.tools} role="toolbar" aria-label="画布工具">
      <Button size="sm" iconLeft={<Type />} disabled={isReadonly} onClick={addText}>
        文字
      </Button>
      <IconButton label="撤销" title="撤销" disabled={!canUndo} onClick={undoRouter.handleUndo}>
        <Undo2 />
      </IconButton>
      <IconButton label="重做" title="重做" disabled={!canRedo} onClick={undoRouter.handleRedo}>
        <Redo2 />
      </IconButton>
      <IconButton label="删除所选" title="删除所选" disabled={isReadonly} onClick={deleteSelection}>
        <Trash2 />
      </IconButton>
    </div>
  );
}

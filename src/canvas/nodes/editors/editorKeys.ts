import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { chordOf } from '@/canvas/view/commands/keys/chords';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { together } from '@/common/together';
import { isComposingKey, nameOfChord, takesText } from '@/kit/keys';
import { isAnyModalOpen, isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { redo, undo } from './drawing/drawingHistory';
import { leaveDrawings } from './drawing/leaveDrawings';
import { createImageEditApi } from './editApi';
import { closeImageEditors, type ImageEditState, imageEditStore, usualQuality } from './editState';

/** The editor of a node that alone is selected. */
function editorInUse() {
  const [nodeId = '', ...others] = openDocument.selectedNodeIds;
  const edit = others.length > 0 ? undefined : imageEditStore.getState()[nodeId];
  return edit && createImageEditApi(nodeId, edit);
}

function step(direction: 'undo' | 'redo') {
  const editor = editorInUse();
  if (!editor?.saving) editor?.change(direction === 'undo' ? undo : redo);
}

let endSteps: (() => void) | undefined;

/** The undo buttons, too, are the editor's. */
function takeSteps() {
  const editor = editorInUse();
  if (!editor) return endSteps?.();
  const [canUndo, canRedo] = [editor.past.length > 0, editor.future.length > 0];
  endSteps = undoRouter.lendTo({ canUndo, canRedo, step });
}

/** While a node alone is selected, it is neither deleted nor undone from under its editor: those keys are the editor's. */
function handleKey(event: KeyboardEvent) {
  const editor = editorInUse();
  if (!editor || isAnyModalOpen()) return;
  if (isComposingKey(event) || takesText(event.target)) return;
  // Selecting all would take in the other nodes, and the next Delete would remove them all.
  if (nameOfChord(event) === 'mod+a') return event.preventDefault();
  const action = event.key === 'Escape' ? 'leave' : shortcutKeymapStore.actionOf(chordOf(event));
  // Escape closes the open colours first. The other keys stay the editor's, or they would go to the canvas.
  if (action === 'leave' && isAnyOverlayOpen()) return;
  if (action !== 'leave' && action !== 'undo' && action !== 'redo' && action !== 'delete') return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (editor.saving || action === 'delete') return;
  if (action === 'leave') void leaveDrawings(openDocument.selectedNodeIds);
  else step(action);
}

const isUntouched = ({ saving, angle, flipH, flipV, sourceSize, targetSize, ...drawing }: ImageEditState) =>
  !saving &&
  angle === 0 &&
  !flipH &&
  !flipV &&
  (targetSize.width === 0 || targetSize === sourceSize) &&
  drawing.quality === usualQuality &&
  !(drawing.annotations.length > 0 || drawing.textEntry?.value.trim());

/** An editor in which nothing has been done goes with its node's selection. */
function closeWhenDeselected() {
  const { selectedNodeIds } = openDocument;
  const left = Object.entries(imageEditStore.getState()).flatMap(([nodeId, edit]) =>
    edit && !selectedNodeIds.includes(nodeId) && isUntouched(edit) ? nodeId : [],
  );
  if (left.length > 0) closeImageEditors(left);
}

/** Answers how to stop. */
export function startEditorKeys(): () => void {
  window.addEventListener('keydown', handleKey, true);
  return together(
    () => window.removeEventListener('keydown', handleKey, true),
    openDocument.subscribe('selectedNodeIds', closeWhenDeselected),
    openDocument.subscribe('selectedNodeIds', takeSteps),
    imageEditStore.subscribe(takeSteps),
    () => endSteps?.(),
  );
}

import type { BaseSource } from '../records';
import { describeDraft, restoreDraft } from '../scene/draft';
import { createEditorHistory } from '../scene/history';
import { newPicture } from '../scene/sceneCanvas';
import { type EditorSnapshot, isSameState, reviveObjects, serializeState } from '../scene/snapshots';
import type { EditorScene } from './scene';
import { showSelection } from './selection';
import { applyToolMode, selectRatio } from './toolMode';

const draftAfterMs = 2000;

export interface DraftOptions {
  draft?: string;
  /** Hears of what was drawn, some time after each change and at the end. Without it nothing is kept. */
  onDraftChange?(draft: string | null): void;
}

/** The way back, and the drawing that outlives the editor. */
export async function createMemory(scene: EditorScene, { draft, onDraftChange }: DraftOptions) {
  const { fabric, canvas, state } = scene;
  const original = scene.base;
  const history = createEditorHistory();
  let opened: EditorSnapshot | undefined;
  let draftTimer: ReturnType<typeof setTimeout> | undefined;
  /** What the node keeps, and the scene that it was taken from. */
  let reported = draft ?? null;
  let captured: EditorSnapshot | undefined;

  /** Its node shows another picture than the editor by now. */
  const isRebuilt = () => scene.base !== original;

  function captureDraft() {
    clearTimeout(draftTimer);
    // What was drawn on the node's own picture stays with that.
    if (!onDraftChange || isRebuilt()) return;
    const now = serializeState(canvas, scene.base);
    if (isSameState(captured, now)) return;
    captured = now;
    const drawn = describeDraft(canvas, original);
    if (drawn === reported) return;
    reported = drawn;
    onDraftChange(drawn);
  }

  function captureSoon() {
    clearTimeout(draftTimer);
    draftTimer = setTimeout(captureDraft, draftAfterMs);
  }
  // A text is a step of the history only once it is written.
  canvas.on('text:changed', captureSoon);

  function showHistory() {
    const { step, steps, current } = history;
    const isEdited = Boolean(opened && current && !isSameState(opened, current));
    state.setState({ step, steps, isEdited });
    captureSoon();
  }

  function saveHistory() {
    showSelection(scene);
    canvas.requestRenderAll();
    if (history.record(serializeState(canvas, scene.base))) showHistory();
  }

  async function applySnapshot(snapshot: EditorSnapshot) {
    showHistory();
    const objects = await reviveObjects(fabric, snapshot);
    // Another step may have followed at once.
    if (history.current !== snapshot) return;
    const { tool, selectedRatio } = state.getState();
    scene.show(snapshot.base, objects);
    applyToolMode(scene);
    showSelection(scene);
    if (tool === 'crop') selectRatio(scene, selectedRatio);
  }

  function startWith(base: BaseSource) {
    if (opened) captureDraft();
    scene.show(base, [newPicture(fabric, base.picture, { left: 0, top: 0, isImageEditorBase: true })]);
    applyToolMode(scene);
    saveHistory();
  }

  startWith(original);
  opened = history.current;
  if (await restoreDraft(fabric, canvas, original, draft)) {
    applyToolMode(scene);
    saveHistory();
    captured = history.current;
  }

  return {
    saveHistory,
    /** Closing would lose what was done: nothing keeps another base, nor the marks on a picture without a node. */
    holdsUnkeptWork: () => state.getState().isEdited && (isRebuilt() || !onDraftChange),
    /** A picture that takes the place of the one before, with all that lay on it. */
    startWith,
    captureDraft,
    handleHistory(direction: 'undo' | 'redo') {
      const snapshot = state.getState().busy ? undefined : history.go(direction);
      if (snapshot) void applySnapshot(snapshot);
    },
    /** Back to the picture as it was opened, which is a step of its own. */
    clear() {
      if (opened && !state.getState().busy && history.record(opened)) void applySnapshot(opened);
    },
  };
}

import type { RebuiltDraft } from '../rebuiltDraft';
import type { BaseSource } from '../records';
import { describeDraft, restoreDraft } from '../scene/draft';
import { createEditorHistory } from '../scene/history';
import { isAuxiliary, newPicture } from '../scene/sceneCanvas';
import { type EditorSnapshot, isSameState, reviveObjects, serializeState } from '../scene/snapshots';
import type { EditorScene } from './scene';
import { showSelection, writtenText } from './selection';
import { applyToolMode, selectRatio } from './toolMode';

const draftAfterMs = 2000;

export interface DraftOptions {
  draft?: string;
  /**
   * Called with the drawing, some time after each change and at the end. Answers whether the drawing is stored. Without
   * this function no drawing is stored.
   */
  onDraftChange?(draft: string | null): boolean;
  /** Stores a cropped or turned picture, which no node has yet. */
  rebuilt?: RebuiltDraft;
}

/** Creates the editor's undo history, and stores the drawing beyond the editor. */
export async function createMemory(scene: EditorScene, { draft, onDraftChange, ...options }: DraftOptions) {
  const { fabric, canvas, state } = scene;
  const original = scene.base;
  const history = createEditorHistory();
  let opened: EditorSnapshot | undefined;
  let draftTimer: ReturnType<typeof setTimeout> | undefined;
  /** The drawing that the node has. `captured` is the scene that it was taken from. */
  let reported: string | null | undefined = draft ?? null;
  let isKept = onDraftChange !== undefined;
  let captured: EditorSnapshot | undefined;
  let { rebuilt } = options;

  /** Whether the editor shows a cropped or turned picture, which isn't the node's. */
  const isRebuilt = () => scene.base !== original;

  async function captureDraft() {
    clearTimeout(draftTimer);
    if (!onDraftChange || canvas.disposed) return;
    const before = captured;
    const now = serializeState(canvas, scene.base);
    if (isSameState(before, now)) return;
    captured = now;
    const drawn = describeDraft(canvas, scene.base);
    // The drawing on the node's own picture stays in the node.
    if (isRebuilt()) return rebuilt?.keep({ base: scene.base, drawing: drawn ?? null });
    if (before && before.base !== original) rebuilt?.remove();
    if (drawn === reported && isKept) return;
    reported = drawn;
    isKept = onDraftChange(drawn ?? null) && drawn !== undefined;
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

  /** Ends a text that is being written, as a step of its own. Later it would be recorded over the next picture. */
  const endWriting = () => writtenText(scene)?.exitEditing();

  async function applySnapshot(snapshot: EditorSnapshot) {
    showHistory();
    const objects = await reviveObjects(fabric, snapshot);
    // The user may have gone another step meanwhile.
    if (history.current !== snapshot) return;
    const { tool, selectedRatio } = state.getState();
    scene.show(snapshot.base, objects);
    applyToolMode(scene);
    showSelection(scene);
    if (tool === 'crop') selectRatio(scene, selectedRatio);
  }

  function startWith(base: BaseSource) {
    endWriting();
    if (opened && !isRebuilt()) void captureDraft();
    scene.show(base, [newPicture(fabric, base.picture, { left: 0, top: 0, isImageEditorBase: true })]);
    applyToolMode(scene);
    saveHistory();
  }

  startWith(original);
  opened = history.current;
  async function drawAgain(drawing: string | null | undefined) {
    // A draft that is stored during the restoring would be incomplete.
    clearTimeout(draftTimer);
    if (!(await restoreDraft(fabric, canvas, scene.base, drawing))) return;
    applyToolMode(scene);
    saveHistory();
    captured = history.current;
  }
  await drawAgain(draft);
  const interrupted = await rebuilt?.read();
  if (interrupted) {
    startWith(interrupted.base);
    await drawAgain(interrupted.drawing);
    // The restored picture is stored already. An undo removes it.
    captured = history.current;
  }

  return {
    saveHistory,
    /** Whether closing would lose work: a cropped or turned picture, or marks that the node couldn't take. */
    holdsUnkeptWork() {
      void captureDraft();
      return state.getState().isEdited && (isRebuilt() || !isKept);
    },
    /** Replaces the picture and everything on it. */
    startWith,
    captureDraft,
    /** Removes the stored cropped or turned picture, after the user has put it on the canvas or given it up. */
    settle() {
      rebuilt?.remove();
      rebuilt = undefined;
      void captureDraft();
    },
    async handleHistory(direction: 'undo' | 'redo') {
      if (state.getState().busy) return;
      // A mosaic that is still being made is the last step.
      await scene.drawn;
      const text = writtenText(scene);
      const isUnwritten = text && isAuxiliary(text);
      endWriting();
      // Ending the empty text was the undo.
      if (isUnwritten && direction === 'undo') return;
      const snapshot = history.go(direction);
      if (snapshot) void applySnapshot(snapshot);
    },
    /** Returns to the picture as it was opened, as a step of its own. */
    clear() {
      if (!opened || state.getState().busy) return;
      endWriting();
      if (history.record(opened)) void applySnapshot(opened);
    },
  };
}

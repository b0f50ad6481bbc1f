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
   * Hears of what was drawn, some time after each change and at the end. Answers whether that is kept; without it nothing
   * is.
   */
  onDraftChange?(draft: string | null): boolean;
  /** Keeps what is done to another picture than the node's. */
  rebuilt?: RebuiltDraft;
}

/** The way back, and the drawing that outlives the editor. */
export async function createMemory(scene: EditorScene, { draft, onDraftChange, ...options }: DraftOptions) {
  const { fabric, canvas, state } = scene;
  const original = scene.base;
  const history = createEditorHistory();
  let opened: EditorSnapshot | undefined;
  let draftTimer: ReturnType<typeof setTimeout> | undefined;
  /** What the node keeps, and the scene that it was taken from. */
  let reported: string | null | undefined = draft ?? null;
  let isKept = onDraftChange !== undefined;
  let captured: EditorSnapshot | undefined;
  let { rebuilt } = options;

  /** Its node shows another picture than the editor by now. */
  const isRebuilt = () => scene.base !== original;

  async function captureDraft() {
    clearTimeout(draftTimer);
    if (!onDraftChange || canvas.disposed) return;
    const before = captured;
    const now = serializeState(canvas, scene.base);
    if (isSameState(before, now)) return;
    captured = now;
    const drawn = describeDraft(canvas, scene.base);
    // What was drawn on the node's own picture stays with that.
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

  /** Words that are still written are a step of their own. Later they would be recorded over the picture that comes. */
  const endWriting = () => writtenText(scene)?.exitEditing();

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
    endWriting();
    if (opened && !isRebuilt()) void captureDraft();
    scene.show(base, [newPicture(fabric, base.picture, { left: 0, top: 0, isImageEditorBase: true })]);
    applyToolMode(scene);
    saveHistory();
  }

  startWith(original);
  opened = history.current;
  async function drawAgain(drawing: string | null | undefined) {
    // Half of it would be kept in its place.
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
    // An undo gives it up.
    captured = history.current;
  }

  return {
    saveHistory,
    /** Closing would lose what was done: nothing keeps another base, nor marks that no node takes. */
    holdsUnkeptWork() {
      void captureDraft();
      return state.getState().isEdited && (isRebuilt() || !isKept);
    },
    /** A picture that takes the place of the one before, with all that lay on it. */
    startWith,
    captureDraft,
    /** The user has put it on the canvas, or given it up. */
    settle() {
      rebuilt?.remove();
      rebuilt = undefined;
      void captureDraft();
    },
    handleHistory(direction: 'undo' | 'redo') {
      if (state.getState().busy) return;
      const text = writtenText(scene);
      const isUnwritten = text && isAuxiliary(text);
      endWriting();
      // The text itself was what there was to take back.
      if (isUnwritten && direction === 'undo') return;
      const snapshot = history.go(direction);
      if (snapshot) void applySnapshot(snapshot);
    },
    /** Back to the picture as it was opened, which is a step of its own. */
    clear() {
      if (!opened || state.getState().busy) return;
      endWriting();
      if (history.record(opened)) void applySnapshot(opened);
    },
  };
}

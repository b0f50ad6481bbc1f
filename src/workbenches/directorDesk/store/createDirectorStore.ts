import { create } from 'zustand';
import { createDefaultDirectorProject, showProject } from '../document/defaults';
import { mergeLocalModels, withUsedAssets } from '../document/modelLibrary';
import { normalizeProject, readDirectorScene } from '../document/readScene';
import type { DirectorDeskProject, DirectorProject } from '../records';
import { keepLostCaptures } from '../scene/deletion';
import { selecting } from '../scene/selection';
import type { CommitOptions, DirectorSceneState, DirectorStorageAdapter, Recipe } from './records';
import { deskOf, isSameScene, withPresentCaptures } from './snapshots';

const mostSteps = 80;

const closedBatch = {
  undoBatchDepth: 0,
  undoBatchSnapshot: null,
  undoBatchHasTrackedChanges: false,
  undoBatchHasPendingPersist: false,
};

const startFrom = (desk: DirectorDeskProject): DirectorSceneState => ({
  ...deskOf(desk),
  clipboard: [],
  clipboardPasteCount: 0,
  undoStack: [],
  ...closedBatch,
});

const addStep = (stack: DirectorDeskProject[], step: DirectorDeskProject) =>
  [...stack, step].slice(-mostSteps);

const withLibrary = (desk: DirectorDeskProject): DirectorDeskProject => ({
  ...desk,
  project: mergeLocalModels(withUsedAssets(desk.project)),
});

interface DirectorStoreOptions {
  /** Stores scenes while no adapter is installed. */
  fallback: DirectorStorageAdapter;
  /** The key of a scope's scene. */
  keyOf(scopeId: string): string;
  scopeId?: string;
}

/**
 * Creates the store of the open scene, with its undo history. Every change of the scene is a recipe that is committed
 * here, which decides whether it becomes a step, and whether it is stored.
 */
export function createDirectorStore({ fallback, keyOf, scopeId = '' }: DirectorStoreOptions) {
  let adapter: DirectorStorageAdapter | undefined;
  let scope = scopeId.trim();

  function load(): DirectorDeskProject | undefined {
    try {
      const desk = readDirectorScene((adapter ?? fallback).read(keyOf(scope)));
      return desk && withLibrary(desk);
    } catch {
      return undefined;
    }
  }

  /** Stores the whole scene. After a failure it stays in memory, and the next change stores all of it again. */
  function persistDirectorState(desk: DirectorDeskProject): void {
    try {
      const stored = { ...deskOf(desk), project: withUsedAssets(desk.project) };
      (adapter ?? fallback).write(keyOf(scope), JSON.stringify(stored));
    } catch {
      // The scene is still in memory.
    }
  }

  const defaultScene = () => showProject(createDefaultDirectorProject({ includePersistedLocalAssets: true }));
  const store = create<DirectorSceneState>(() => startFrom(load() ?? defaultScene()));
  const { getState, setState } = store;

  /** Replaces the scene and its history. The clipboard stays, so that objects can be pasted into another scene. */
  function restart(desk: DirectorDeskProject): void {
    const { clipboard, clipboardPasteCount } = getState();
    setState({ ...startFrom(desk), clipboard, clipboardPasteCount });
  }

  function commitMutation(
    recipe: Recipe,
    { trackUndo = true, persist = true, forcePersist = false }: CommitOptions = {},
  ): void {
    const state = getState();
    const next = recipe(state);
    if (state.undoBatchDepth > 0) {
      if (next === state) return;
      setState({
        ...deskOf(next),
        undoBatchHasTrackedChanges: state.undoBatchHasTrackedChanges || trackUndo,
        undoBatchHasPendingPersist: state.undoBatchHasPendingPersist || persist || forcePersist,
      });
      return;
    }
    const before = deskOf(state);
    const isChanged = next !== state && !isSameScene(before, deskOf(next));
    const undoStack = isChanged && trackUndo ? addStep(state.undoStack, before) : state.undoStack;
    if (next !== state) setState({ ...deskOf(next), undoStack });
    if (persist && (isChanged || forcePersist)) persistDirectorState(next);
  }

  return {
    store,
    commitMutation,
    /** For changes of the desk's state only, such as the selection: they are stored, but are no steps. */
    commitUiMutation: (recipe: Recipe) => commitMutation(recipe, { trackUndo: false }),

    /**
     * For changes that the user didn't make. They are applied to all earlier steps too, so that no undo reverts them.
     */
    adopt(recipe: Recipe): void {
      const state = getState();
      setState({
        ...deskOf(recipe(state)),
        undoStack: state.undoStack.map(recipe),
        undoBatchSnapshot: state.undoBatchSnapshot && recipe(state.undoBatchSnapshot),
      });
      persistDirectorState(getState());
    },

    /** Begins a batch: all changes until its end make one step and are stored once. Batches can be nested. */
    beginUndoBatch(): void {
      const state = getState();
      setState({
        ...(state.undoBatchDepth === 0 && { ...closedBatch, undoBatchSnapshot: deskOf(state) }),
        undoBatchDepth: state.undoBatchDepth + 1,
      });
    },

    endUndoBatch(): void {
      const state = getState();
      const { undoBatchDepth, undoBatchSnapshot: before, undoStack } = state;
      if (undoBatchDepth === 0) return;
      if (undoBatchDepth > 1) {
        setState({ undoBatchDepth: undoBatchDepth - 1 });
        return;
      }
      const isStep =
        before !== null && state.undoBatchHasTrackedChanges && !isSameScene(before, deskOf(state));
      setState({ ...closedBatch, ...(isStep && { undoStack: addStep(undoStack, before) }) });
      if (state.undoBatchHasPendingPersist) persistDirectorState(state);
    },

    undo(): void {
      const present = getState();
      const step = present.undoStack.at(-1);
      if (!step) return;
      const back = withPresentCaptures(step, present.project);
      const keepLost = keepLostCaptures(back, present);
      setState({
        ...keepLost(back),
        ...closedBatch,
        undoStack: present.undoStack.slice(0, -1).map(keepLost),
      });
      persistDirectorState(getState());
    },

    /** Opens the scene of a scope. A scope without a scene gets the default one, which is stored at once. */
    openScopedScene(id: string): void {
      scope = id.trim();
      const stored = load();
      restart(stored ?? defaultScene());
      if (!stored) persistDirectorState(getState());
    },

    /** Leaves the scope without storing anything. */
    releaseScopedScene(): void {
      scope = '';
      setState(startFrom(showProject(createDefaultDirectorProject())));
    },

    replaceProject(project: DirectorProject): void {
      commitMutation(desk => ({
        ...deskOf(desk),
        ...selecting([]),
        project: normalizeProject({ ...project, scene: { ...project.scene } }),
      }));
    },

    saveLatestSnapshot: () => persistDirectorState(getState()),

    restoreLatestSnapshot(): void {
      const stored = load();
      if (!stored) return;
      restart(stored);
      persistDirectorState(getState());
    },

    setDirectorStorageAdapter(next: DirectorStorageAdapter | undefined): void {
      adapter = next;
    },
  };
}

/**
 * The director desk's one scene:
 *
 *     const objects = useDirectorStore(desk => desk.project.objects);
 *     director.updateObjectName(id, '侦探');
 *
 * Everything that changes the scene is an action of `director`. What an action does is a plain function in
 * ../scene, from one scene to the next.
 */
import { readSetting, settingsPrefixes, writeSetting } from '@/common/settings';
import { forgetLocalModel, keepLocalModel } from '../document/modelLibrary';
import type { CameraSnapshot, DirectorDeskProject, DirectorObject, GeometryType, Vec3 } from '../records';
import {
  addCameraShot,
  addCrowdCharacters,
  addGeometryPrimitive,
  addPresetCharacter,
  type CrowdRequest,
} from '../scene/adding';
import {
  addImportedAsset,
  addObjectFromAsset,
  type ImportedAsset,
  removeImportedAsset,
  removePanoramaAsset,
} from '../scene/assets';
import { addCameraCaptures, noteSentCaptures, updateCamera, updateCameraCaptures } from '../scene/cameras';
import { copySelection, pasteEntries } from '../scene/clipboard';
import {
  updateCrowdColor,
  updateCrowdLabel,
  updateCrowdTransform,
  updateCrowdUniformScale,
} from '../scene/crowds';
import { clearRecycleBin, deleteObjectsByIds, restoreRecycleEntry } from '../scene/deletion';
import {
  setSceneName,
  toggleObjectLocked,
  toggleObjectVisible,
  updateCharacterBodyType,
  updateObjectColor,
  updateObjectName,
  updateObjectTransform,
  updateScene,
  updateUniformScale,
} from '../scene/objects';
import {
  applyCrowdPosePreset,
  applyPosePreset,
  updateCrowdPoseControl,
  updatePoseControl,
} from '../scene/poses';
import {
  openSceneInspector,
  selectCrowd,
  selectionOf,
  selectObject,
  setActiveCamera,
  setTransformMode,
  setViewMode,
  setViewportAspectRatio,
  setViewportPanelsCollapsed,
  setViewportRuleOfThirdsEnabled,
  toggleObjectSelection,
  toggleViewportPanelsCollapsed,
} from '../scene/selection';
import { placeLookedAt } from './bindings';
import { createDirectorStore } from './createDirectorStore';
import type { CommitOptions } from './records';

/** The scope of a scene that belongs to the page, used while the desk edits no node. */
const pageScope = () => new URLSearchParams(globalThis.location?.search).get('instanceId') ?? '';

const { store, commitMutation, commitUiMutation, ...history } = createDirectorStore({
  fallback: { read: readSetting, write: writeSetting },
  keyOf: scope => settingsPrefixes.directorScene + (scope && `:${scope}`),
  scopeId: pageScope(),
});

export const useDirectorStore = store;

type Recipes = Record<string, (desk: DirectorDeskProject, ...args: never[]) => DirectorDeskProject>;

type Actions<Given extends Recipes> = {
  [Name in keyof Given]: Given[Name] extends (desk: DirectorDeskProject, ...args: infer Args) => unknown
    ? (...args: Args) => void
    : never;
};

/** Makes an action of each function that turns one scene into another. */
const actionsOf = <Given extends Recipes>(recipes: Given, options?: CommitOptions) =>
  Object.fromEntries(
    Object.entries(recipes).map(([name, recipe]) => [
      name,
      (...args: never[]) => commitMutation(desk => recipe(desk, ...args), options),
    ]),
  ) as Actions<Given>;

/** Actions that are stored, but are no steps of the history. */
const viewActions = actionsOf(
  {
    openSceneInspector,
    selectCrowd,
    selectObject,
    setActiveCamera,
    setTransformMode,
    setViewMode,
    setViewportAspectRatio,
    setViewportPanelsCollapsed,
    setViewportRuleOfThirdsEnabled,
    toggleObjectSelection,
    toggleViewportPanelsCollapsed,
  },
  { trackUndo: false },
);

/** Actions that are one step of the history each. */
const editActions = actionsOf({
  addGeometryPrimitive: (desk, type: GeometryType) => addGeometryPrimitive(desk, type, placeLookedAt()),
  applyCrowdPosePreset,
  applyPosePreset,
  clearRecycleBin,
  deleteObjectsByIds: (desk, ids: readonly string[]) => deleteObjectsByIds(desk, ids),
  removePanoramaAsset,
  restoreRecycleEntry,
  setSceneName,
  toggleObjectLocked,
  toggleObjectVisible,
  updateCamera,
  updateCharacterBodyType,
  updateCrowdColor,
  updateCrowdLabel,
  updateCrowdPoseControl,
  updateCrowdTransform,
  updateCrowdUniformScale,
  updateObjectColor,
  updateObjectName,
  updateObjectTransform,
  updatePoseControl,
  updateScene,
  updateUniformScale,
});

/** Actions on captures. They are always stored, though undo doesn't know them. */
const captureActions = actionsOf(
  { addCameraCaptures, noteSentCaptures, updateCameraCaptures },
  { trackUndo: false, forcePersist: true },
);

const assetOf = (assetId: string) => store.getState().project.assets.find(({ id }) => id === assetId);

export const director = {
  ...history,
  ...viewActions,
  ...editActions,
  ...captureActions,

  /** Adds a character and answers its id. */
  addPresetCharacter(bodyType?: string, position?: Vec3): string {
    commitMutation(desk => addPresetCharacter(desk, bodyType, { position, near: placeLookedAt() }));
    return store.getState().selectedObjectId ?? '';
  },

  /** Adds a crowd and answers its members' ids. */
  addCrowdCharacters(request: CrowdRequest): string[] {
    commitMutation(desk => addCrowdCharacters(desk, request, placeLookedAt()));
    return store.getState().selectedObjectIds;
  },

  /** Adds a camera and answers its id. */
  addCameraShot(view?: CameraSnapshot): string {
    commitMutation(desk => addCameraShot(desk, view));
    return store.getState().project.activeCameraId ?? '';
  },

  addImportedAsset(input: ImportedAsset): void {
    commitMutation(desk => addImportedAsset(desk, input, placeLookedAt()));
    const added = store.getState().project.assets.at(-1);
    if (added && input.addToScene === false) keepLocalModel(added);
  },

  /** Adds an object of a model and answers its id; null when the asset is no model. */
  addObjectFromAsset(assetId: string): string | null {
    const { objects } = store.getState().project;
    commitMutation(desk => addObjectFromAsset(desk, assetId, placeLookedAt()));
    const { project, selectedObjectId } = store.getState();
    return project.objects === objects ? null : selectedObjectId;
  },

  /** Removes a model from the scene, and from the library that all scenes share. */
  removeImportedAsset(assetId: string): void {
    const asset = assetOf(assetId);
    if (asset?.sourceType === 'model') forgetLocalModel(asset);
    commitMutation(desk => removeImportedAsset(desk, assetId));
  },

  deleteSelectedObject(): void {
    const desk = store.getState();
    const ids = selectionOf(desk);
    if (desk.project.objects.some(({ id }) => ids.includes(id))) editActions.deleteObjectsByIds(ids);
    else if (ids.length > 0) store.setState({ selectedObjectId: null, selectedObjectIds: [] });
  },

  /** A camera and its body share one name. */
  renameObject({ id, linkedCameraId }: DirectorObject, name: string): void {
    if (linkedCameraId) editActions.updateCamera(linkedCameraId, { name });
    else editActions.updateObjectName(id, name);
  },

  copySelectedObjects: () =>
    store.setState({ clipboard: copySelection(store.getState()), clipboardPasteCount: 0 }),

  pasteClipboardObjects(): void {
    const { clipboard, clipboardPasteCount } = store.getState();
    if (clipboard.length === 0) return;
    const turn = clipboardPasteCount + 1;
    commitMutation(desk => pasteEntries(desk, clipboard, turn));
    store.setState({ clipboardPasteCount: turn });
  },
};

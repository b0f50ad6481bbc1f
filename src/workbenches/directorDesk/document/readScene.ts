/*
 * Turns a stored text into a scene that the desk can open, or answers undefined. The text may hold
 * a bare project, which showProject puts into a desk, or a desk with its project and view inside.
 * Either way isProject checks the outline first and normalizeProject then repairs the contents
 * through one reader per part. Objects and cameras are spread before their repaired fields, so
 * fields that aren't checked here survive the reading.
 */
import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import { parseJson } from '@/models/tasks/readFields';
import type {
  DirectorAsset,
  DirectorCamera,
  DirectorDeskProject,
  DirectorObject,
  DirectorProject,
  DirectorRecycleEntry,
  DirectorSceneSettings,
  DirectorTransform,
  Vec3,
} from '../records';
import { createDefaultSceneSettings, createStandingRig, defaultView, showProject } from './defaults';
import { transformAt } from './vectors';

type Stored = Record<string, unknown>;

const textOrNull = (value: unknown) => (isText(value) ? value : null);

/**
 * Number.isFinite doesn't convert, so [0, "1", 2] and [0, null, 2] both fail, as does a number so
 * large that it was read as Infinity.
 */
const isVector = (value: unknown): value is Vec3 =>
  Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);

const hasId = ({ id }: Stored) => isText(id);

/** Completes a transform: an object without a position or rotation couldn't be drawn. */
function readTransform({ transform }: Stored): DirectorTransform {
  // Each part is judged on its own: a position of [1, 0, 2] beside a broken rotation keeps the
  // position and gets the rotation [0, 0, 0].
  const parts = isRecord(transform) ? Object.entries(transform).filter(([, part]) => isVector(part)) : [];
  return { ...transformAt([0, 0, 0]), ...Object.fromEntries(parts) };
}

/**
 * A value that isn't a list counts as an empty one. Non-records must go first, because the
 * conditions destructure their entry and would throw on null.
 */
const entriesOf = (value: unknown, isUsable: (entry: Stored) => boolean): Stored[] =>
  Array.isArray(value) ? value.filter(isRecord).filter(isUsable) : [];

/** The name as a text, since names are searched and shown everywhere. */
const nameOf = ({ name }: Stored) => (isText(name) ? name : '');

function readObject(stored: Stored): DirectorObject {
  const object = {
    ...(stored as unknown as DirectorObject),
    name: nameOf(stored),
    transform: readTransform(stored),
  };
  // Anything but a character needs no rig. A character without one, or with one of another type,
  // gets the standing rig below, but keeps the preset and the joint controls that it had.
  if (object.kind !== 'character' || object.characterRig?.rigType === 'ue4-mannequin') return object;
  const standing = createStandingRig();
  const { posePresetId = standing.posePresetId, controls = standing.controls } = object.characterRig ?? {};
  return { ...object, characterRig: { ...standing, posePresetId, controls } };
}

const readObjects = (value: unknown) => entriesOf(value, hasId).map(readObject);

/**
 * The checked fields must follow the spread, or the stored ones would win. A camera with a broken
 * target or angle stays and gets the default view's value, while a capture without an id or a
 * picture is dropped. Number() changes nothing here; it only gives the type checker a number.
 */
const readCameras = (value: unknown): DirectorCamera[] =>
  entriesOf(value, hasId).map(camera => ({
    ...(camera as unknown as DirectorCamera),
    name: nameOf(camera),
    transform: readTransform(camera),
    target: isVector(camera.target) ? camera.target : defaultView.target,
    fov: Number.isFinite(camera.fov) ? Number(camera.fov) : defaultView.fov,
    captures: entriesOf(
      camera.captures,
      ({ id, dataUrl }) => isText(id) && isText(dataUrl),
    ) as unknown as DirectorCamera['captures'],
  }));

const readAssets = (value: unknown) =>
  entriesOf(value, ({ id, url }) => isText(id) && isText(url)) as unknown as DirectorAsset[];

/**
 * Deleted parts go through the same readers as those in the scene. A missing or unreadable time
 * becomes 0, since Number() gives NaN for it.
 */
const readRecycleBin = (value: unknown): DirectorRecycleEntry[] =>
  entriesOf(value, hasId).map(entry => ({
    id: String(entry.id),
    deletedAt: Number(entry.deletedAt) || 0,
    objects: readObjects(entry.objects),
    cameras: readCameras(entry.cameras),
    assets: readAssets(entry.assets),
  }));

/**
 * The least that a project must have to be read at all. Any version but 1 is refused rather than
 * repaired. The recycle bin isn't asked for, as a missing one reads as empty.
 */
const isProject = (value: unknown): value is Stored & { scene: Stored } =>
  isRecord(value) &&
  value.version === 1 &&
  Array.isArray(value.assets) &&
  Array.isArray(value.objects) &&
  Array.isArray(value.cameras) &&
  isRecord(value.scene) &&
  isText(value.scene.backgroundColor);

/**
 * Reads the scene's settings. Values of a wrong type are replaced by the defaults, as everything drawn depends on them.
 */
function readSettings(stored: Stored): DirectorSceneSettings {
  const defaults = createDefaultSceneSettings();
  // A setting whose default is a list must be a vector, and another one must have its default's
  // type. Keys without a default pass unchecked. A scale of 0 is refused, as it would shrink
  // everything it applies to into a point.
  const isUsable = ([key, value]: [string, unknown]) => {
    const usual = defaults[key as keyof DirectorSceneSettings];
    if (Array.isArray(usual)) return isVector(value);
    return usual === undefined || (typeof value === typeof usual && !(key === 'scale' && value === 0));
  };
  return { ...defaults, ...Object.fromEntries(Object.entries(stored).filter(isUsable)) };
}

/** Makes a stored scene safe to work with: broken parts are left out or completed. */
export const normalizeProject = (stored: Stored & { scene: Stored }): DirectorProject => ({
  version: 1,
  scene: readSettings(stored.scene),
  assets: readAssets(stored.assets),
  objects: readObjects(stored.objects),
  cameras: readCameras(stored.cameras),
  activeCameraId: textOrNull(stored.activeCameraId),
  panoramaAssetId: textOrNull(stored.panoramaAssetId),
  recycleBin: readRecycleBin(stored.recycleBin),
  ...(isText(stored.name) && { name: stored.name }),
  ...(isText(stored.takenBackdrop) && { takenBackdrop: stored.takenBackdrop }),
  ...(isText(stored.takenBackdropAssetId) && { takenBackdropAssetId: stored.takenBackdropAssetId }),
});

/** Reads the scene from a stored text. Nothing when this version can't read it. */
export function readDirectorScene(text: string | null | undefined): DirectorDeskProject | undefined {
  // A missing or empty text skips the parsing and ends as undefined below.
  const value = text ? parseJson(text) : undefined;
  if (isProject(value)) return showProject(normalizeProject(value));
  if (!isRecord(value) || !isProject(value.project)) return undefined;
  const { transformMode, viewportAspectRatio, selectedObjectIds } = value;
  // Each part of the view falls back by itself, so an unknown mode doesn't cost the scene: a
  // transformMode of "move" becomes "translate", and ids that aren't texts drop out of the
  // selection.
  return {
    viewMode: value.viewMode === 'camera' ? 'camera' : 'director',
    selectedObjectId: textOrNull(value.selectedObjectId),
    selectedObjectIds: Array.isArray(selectedObjectIds) ? selectedObjectIds.filter(isText) : [],
    selectedCrowdId: textOrNull(value.selectedCrowdId),
    directorInspectorMode: value.directorInspectorMode === 'scene' ? 'scene' : 'auto',
    transformMode: transformMode === 'rotate' || transformMode === 'scale' ? transformMode : 'translate',
    viewportAspectRatio: isText(viewportAspectRatio) ? viewportAspectRatio : 'auto',
    viewportRuleOfThirdsEnabled: Boolean(value.viewportRuleOfThirdsEnabled),
    viewportPanelsCollapsed: Boolean(value.viewportPanelsCollapsed),
    project: normalizeProject(value.project),
  };
}

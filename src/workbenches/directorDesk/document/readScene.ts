import { isRecord } from '@/common/isRecord';
import { parseJson } from '@/models/tasks/readFields';
import type {
  DirectorAsset,
  DirectorCamera,
  DirectorDeskProject,
  DirectorObject,
  DirectorProject,
  DirectorRecycleEntry,
  Vec3,
} from '../records';
import { createDefaultSceneSettings, createStandingRig, defaultView, showProject } from './defaults';

type Stored = Record<string, unknown>;

const isText = (value: unknown): value is string => typeof value === 'string';
const textOrNull = (value: unknown) => (isText(value) ? value : null);

const isVector = (value: unknown): value is Vec3 =>
  Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);

const isPlaced = ({ id, transform }: Stored) =>
  isText(id) &&
  isRecord(transform) &&
  isVector(transform.position) &&
  isVector(transform.rotation) &&
  isVector(transform.scale);

/** The entries that can be shown. One that has no place in the scene would fail wherever it is drawn. */
const entriesOf = (value: unknown, isUsable: (entry: Stored) => boolean): Stored[] =>
  Array.isArray(value) ? value.filter(isRecord).filter(isUsable) : [];

/** Names are searched and shown everywhere. */
const nameOf = ({ name }: Stored) => (isText(name) ? name : '');

function readObject(stored: Stored): DirectorObject {
  const object = { ...(stored as unknown as DirectorObject), name: nameOf(stored) };
  if (object.kind !== 'character' || object.characterRig?.rigType === 'ue4-mannequin') return object;
  const standing = createStandingRig();
  const { posePresetId = standing.posePresetId, controls = standing.controls } = object.characterRig ?? {};
  return { ...object, characterRig: { ...standing, posePresetId, controls } };
}

const readObjects = (value: unknown) => entriesOf(value, isPlaced).map(readObject);

const readCameras = (value: unknown): DirectorCamera[] =>
  entriesOf(value, isPlaced).map(camera => ({
    ...(camera as unknown as DirectorCamera),
    name: nameOf(camera),
    target: isVector(camera.target) ? camera.target : defaultView.target,
    fov: Number.isFinite(camera.fov) ? Number(camera.fov) : defaultView.fov,
    captures: entriesOf(
      camera.captures,
      ({ id, dataUrl }) => isText(id) && isText(dataUrl),
    ) as unknown as DirectorCamera['captures'],
  }));

const readAssets = (value: unknown) =>
  entriesOf(value, ({ id, url }) => isText(id) && isText(url)) as unknown as DirectorAsset[];

const readRecycleBin = (value: unknown): DirectorRecycleEntry[] =>
  entriesOf(value, ({ id }) => isText(id)).map(entry => ({
    id: String(entry.id),
    deletedAt: Number(entry.deletedAt) || 0,
    objects: readObjects(entry.objects),
    cameras: readCameras(entry.cameras),
    assets: readAssets(entry.assets),
  }));

const isProject = (value: unknown): value is Stored & { scene: Stored } =>
  isRecord(value) &&
  value.version === 1 &&
  Array.isArray(value.assets) &&
  Array.isArray(value.objects) &&
  Array.isArray(value.cameras) &&
  isRecord(value.scene) &&
  isText(value.scene.backgroundColor);

/** A scene as the desk can work with it, whatever was stored in it. */
export const normalizeProject = (stored: Stored & { scene: Stored }): DirectorProject => ({
  version: 1,
  scene: { ...createDefaultSceneSettings(), ...stored.scene },
  assets: readAssets(stored.assets),
  objects: readObjects(stored.objects),
  cameras: readCameras(stored.cameras),
  activeCameraId: textOrNull(stored.activeCameraId),
  panoramaAssetId: textOrNull(stored.panoramaAssetId),
  recycleBin: readRecycleBin(stored.recycleBin),
  ...(isText(stored.name) && { name: stored.name }),
});

/** The scene in a stored text. Nothing when it holds none that this version can read. */
export function readDirectorScene(text: string | null | undefined): DirectorDeskProject | undefined {
  const value = text ? parseJson(text) : undefined;
  if (isProject(value)) return showProject(normalizeProject(value));
  if (!isRecord(value) || !isProject(value.project)) return undefined;
  const { transformMode, viewportAspectRatio, selectedObjectIds } = value;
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

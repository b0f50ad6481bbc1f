/*
 * Builds the data that a director desk starts with: a scene with one figure and one camera, and
 * the state of the desk around a given scene. The camera is derived from the same default view
 * that the director has, so both begin with the same picture. Settings and rigs come from
 * functions, so each scene gets objects of its own.
 */
import type {
  BodyType,
  CameraSnapshot,
  DirectorDeskProject,
  DirectorObject,
  DirectorProject,
  DirectorSceneSettings,
} from '../records';
import { cameraBodyFromView } from './cameraViews';
import { mergeLocalModels } from './modelLibrary';
import { ordinalName } from './names';
import { transformAt } from './vectors';

export const defaultBodyType: BodyType = 'mannequin';

/** The director's view when the desk opens. */
export const defaultView: CameraSnapshot = { fov: 50, position: [0, 1.55, 5.4], target: [0, 1.05, 0] };

export const createDefaultSceneSettings = (): DirectorSceneSettings => ({
  scale: 1,
  position: [0, 0, 0],
  rotation: [0, 0, 0],
  backgroundColor: '#000000',
  panoramaYaw: 0,
  panoramaRadius: 60,
  showLabels: true,
  snapToGrid: false,
  showGround: true,
  groundOpacity: 0.4,
  groundHeight: 0,
});

export const createStandingRig = (): NonNullable<DirectorObject['characterRig']> => ({
  rigType: 'ue4-mannequin',
  posePresetId: 'stand',
  controls: {},
});

/** A new scene: a figure, and a camera that looks at it. */
export function createDefaultDirectorProject({ includePersistedLocalAssets = false } = {}): DirectorProject {
  // The default view describes the eye, but a camera stores its body, which lies 1.82 behind. For
  // the eye at height 1.55 and depth 5.4, the body comes to about 1.72 and 7.21.
  const transform = transformAt(cameraBodyFromView(defaultView));
  const cameraName = ordinalName('机位', 1);
  const shown = { visible: true, locked: false };
  // The camera exists twice, as an object in the scene and as a record with its lens and target.
  // `linkedCameraId` and `activeCameraId` must both match the record's id. The two entries refer
  // to the same `transform` object, so a change made in place would show in both.
  const project: DirectorProject = {
    version: 1,
    scene: createDefaultSceneSettings(),
    assets: [],
    objects: [
      {
        id: 'char_default_a',
        name: ordinalName('角色', 1),
        kind: 'character',
        ...shown,
        bodyType: defaultBodyType,
        color: '#4F8EF7',
        transform: transformAt([0, 0, 0]),
        characterRig: createStandingRig(),
      },
      { id: 'cam_object_1', name: cameraName, kind: 'camera', ...shown, linkedCameraId: 'cam_1', transform },
    ],
    cameras: [
      {
        id: 'cam_1',
        name: cameraName,
        fov: defaultView.fov,
        transform,
        targetMode: 'manual',
        target: defaultView.target,
        lastCaptureUrl: null,
        captures: [],
      },
    ],
    activeCameraId: 'cam_1',
    panoramaAssetId: null,
    recycleBin: [],
  };
  // The new scene has no assets yet, so the first model merged from the library becomes `asset_1`.
  return includePersistedLocalAssets ? mergeLocalModels(project) : project;
}

/** The desk's initial state for a scene, with nothing selected. */
export const showProject = (project: DirectorProject): DirectorDeskProject => ({
  viewMode: 'director',
  selectedObjectId: null,
  selectedObjectIds: [],
  selectedCrowdId: null,
  directorInspectorMode: 'auto',
  transformMode: 'translate',
  viewportAspectRatio: 'auto',
  viewportRuleOfThirdsEnabled: false,
  viewportPanelsCollapsed: false,
  project,
});

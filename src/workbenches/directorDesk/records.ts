/**
 * A scene of the director desk. The y axis points up, angles are radians. Records are never changed in place:
 * whoever changes one makes a new one, so the undo history shares what stayed the same.
 */

export type Vec3 = [x: number, y: number, z: number];

export interface DirectorTransform {
  position: Vec3;
  /** Euler angles, in the order X, Y, Z. */
  rotation: Vec3;
  scale: Vec3;
}

export const bodyTypes = [
  { id: 'mannequin', label: '男性素体' },
  { id: 'female', label: '女性素体' },
  { id: 'broad', label: '宽厚素体' },
  { id: 'muscular', label: '健壮素体' },
  { id: 'slim', label: '纤细素体' },
  { id: 'teen', label: '少年素体' },
  { id: 'child', label: '儿童素体' },
  { id: 'chibi', label: '二头身' },
] as const;

export type BodyType = (typeof bodyTypes)[number]['id'];

export interface CharacterRig {
  rigType: 'ue4-mannequin';
  /** The last applied pose preset. */
  posePresetId: string;
  /** The joints' angles in degrees, by joint and axis: "head.yaw". See scene/rig.ts. */
  controls: Record<string, number>;
}

const geometryTypes = ['box', 'sphere', 'cylinder', 'torus', 'cone', 'pyramid'] as const;
export type GeometryType = (typeof geometryTypes)[number];

/** One thing in the scene: a character, a primitive, an imported model (it has an `assetRefId`) or a camera's body. */
export interface DirectorObject {
  id: string;
  name: string;
  /** "character", "prop" or "camera". Imported models have the kind of their asset. */
  kind: string;
  visible: boolean;
  locked: boolean;
  transform: DirectorTransform;
  /** The build of a character. */
  bodyType?: BodyType;
  characterRig?: CharacterRig;
  /** The crowd that a character belongs to. */
  crowdId?: string;
  crowdLabel?: string;
  /** The colour of a character or primitive: "#rrggbb". */
  color?: string;
  /** The shape of a primitive. */
  geometryType?: GeometryType;
  assetRefId?: string;
  /** The camera whose body this object is. Both have the same transform. */
  linkedCameraId?: string;
}

export interface DirectorCapture {
  id: string;
  index: number;
  name: string;
  /** The picture's address: `asset://` for new ones, a data URL in older scenes. */
  dataUrl: string;
  /** Whether the picture was sent to the canvas. */
  isSent?: boolean;
}

export interface DirectorCamera {
  id: string;
  name: string;
  /** The vertical angle of view, in degrees. */
  fov: number;
  /** The transform of the camera's body. The eye lies before the body: see `viewOfCamera`. */
  transform: DirectorTransform;
  targetMode: 'manual' | 'object';
  target: Vec3;
  /** The object that the camera follows. */
  targetObjectId?: string | null;
  lastCaptureUrl: string | null;
  /** The camera's pictures, the oldest first. */
  captures: DirectorCapture[];
}

/** A view of the scene: `position` is the eye. */
export interface CameraSnapshot {
  fov: number;
  position: Vec3;
  target: Vec3;
}

export interface DirectorAsset {
  id: string;
  /** "panorama" for a backdrop. For a model, the kind that its objects get. */
  kind: string;
  sourceType: 'image' | 'model';
  fileName: string;
  name: string;
  url: string;
  /** Where a model comes from. "local" is the user's own file, which is also in the library that all scenes share. */
  assetSource?: string;
  /** How a backdrop is shown. */
  projectionMode?: 'equirectangular' | 'backdrop';
}

/** Things that were deleted together. They can only be restored together. */
export interface DirectorRecycleEntry {
  id: string;
  deletedAt: number;
  objects: DirectorObject[];
  cameras: DirectorCamera[];
  assets: DirectorAsset[];
}

export interface DirectorSceneSettings {
  scale: number;
  position: Vec3;
  rotation: Vec3;
  backgroundColor: string;
  /** The backdrop's rotation in degrees. */
  panoramaYaw: number;
  panoramaRadius: number;
  showLabels: boolean;
  snapToGrid: boolean;
  showGround: boolean;
  groundOpacity: number;
  groundHeight: number;
}

export interface DirectorProject {
  version: 1;
  scene: DirectorSceneSettings;
  assets: DirectorAsset[];
  objects: DirectorObject[];
  cameras: DirectorCamera[];
  activeCameraId: string | null;
  panoramaAssetId: string | null;
  recycleBin: DirectorRecycleEntry[];
  /** The scene's name; missing until the user gives one. */
  name?: string;
  /**
   * The connected picture that became the backdrop automatically. If the user deletes that backdrop, the picture isn't
   * taken again.
   */
  takenBackdrop?: string;
  /** The asset that was made from that picture. */
  takenBackdropAssetId?: string;
}

export type ViewMode = 'director' | 'camera';
export type TransformMode = 'translate' | 'rotate' | 'scale';

/** The content of the node, stored as JSON text: the scene, and the state of the desk. */
export interface DirectorDeskProject {
  viewMode: ViewMode;
  /** The object that the inspector edits. */
  selectedObjectId: string | null;
  selectedObjectIds: string[];
  /** The crowd, when one is selected as a whole. */
  selectedCrowdId: string | null;
  directorInspectorMode: 'auto' | 'scene';
  transformMode: TransformMode;
  viewportAspectRatio: string;
  viewportRuleOfThirdsEnabled: boolean;
  viewportPanelsCollapsed: boolean;
  project: DirectorProject;
}

export const isCharacter = (object: DirectorObject) => object.kind === 'character';
export const isPrimitive = (object: DirectorObject) =>
  object.kind === 'prop' && object.geometryType !== undefined;
export const isCameraObject = (object: DirectorObject) => object.kind === 'camera';

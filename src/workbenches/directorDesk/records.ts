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
  /** The pose that was applied last. */
  posePresetId: string;
  /** Degrees, by joint and axis: "head.yaw". See scene/pose.ts. */
  controls: Record<string, number>;
}

const geometryTypes = ['box', 'sphere', 'cylinder', 'torus', 'cone', 'pyramid'] as const;
export type GeometryType = (typeof geometryTypes)[number];

/** One thing in the scene: a character, a primitive, an imported model (it has an `assetRefId`) or a camera's body. */
export interface DirectorObject {
  id: string;
  name: string;
  /** "character", "prop" or "camera"; an imported model's own kind. */
  kind: string;
  visible: boolean;
  locked: boolean;
  transform: DirectorTransform;
  /** Of characters. */
  bodyType?: BodyType;
  characterRig?: CharacterRig;
  /** Characters that share it are one crowd. */
  crowdId?: string;
  crowdLabel?: string;
  /** Of characters and primitives: "#rrggbb". */
  color?: string;
  /** Of primitives. */
  geometryType?: GeometryType;
  assetRefId?: string;
  /** Of camera objects. Both have the same transform. */
  linkedCameraId?: string;
}

export interface DirectorCapture {
  id: string;
  index: number;
  name: string;
  /** Where the picture is: `asset://` for those made now, a data URL in older scenes. */
  dataUrl: string;
  /** It lies on the canvas. */
  isSent?: boolean;
}

export interface DirectorCamera {
  id: string;
  name: string;
  /** Vertical, in degrees. */
  fov: number;
  /** The camera's body. The eye lies before it: `viewOfCamera`. */
  transform: DirectorTransform;
  targetMode: 'manual' | 'object';
  target: Vec3;
  /** The object that it keeps looking at. */
  targetObjectId?: string | null;
  lastCaptureUrl: string | null;
  /** Oldest first. */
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
  /** "panorama" for a backdrop. Objects take over a model's kind. */
  kind: string;
  sourceType: 'image' | 'model';
  fileName: string;
  name: string;
  url: string;
  /** Of models. "local": the user's own file, also in the library that all scenes share. */
  assetSource?: string;
  /** Of panoramas. */
  projectionMode?: 'equirectangular' | 'backdrop';
}

/** What was deleted together, and comes back together. */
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
  /** Degrees. */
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
  /** Missing until the user names the scene. */
  name?: string;
  /** The connected picture that was made the backdrop by itself. Once deleted, it stays away. */
  takenBackdrop?: string;
  /** What was made of it. */
  takenBackdropAssetId?: string;
}

export type ViewMode = 'director' | 'camera';
export type TransformMode = 'translate' | 'rotate' | 'scale';

/** What the node keeps, as JSON text: the scene, and how the desk shows it. */
export interface DirectorDeskProject {
  viewMode: ViewMode;
  /** The one that the inspector edits. */
  selectedObjectId: string | null;
  selectedObjectIds: string[];
  /** Set when a crowd is selected as a whole. */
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

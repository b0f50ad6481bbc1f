import {
  DEFAULT_BACKGROUND_COLOR,
  DEFAULT_CANVAS_SIZE,
  DEFAULT_FPS,
  MAIN_SCENE_NAME,
  MAIN_TRACK_NAME,
} from './defaults';
import type { FrameRate } from './frames';
import { generateUUID } from './ids';
import { type MediaTime, ZERO_TIME } from './time';
import { computeTracksDuration, createTrack, type SceneTracks } from './tracks';

export const CURRENT_PROJECT_VERSION = 31;

export interface CanvasSize {
  width: number;
  height: number;
}

export type ProjectBackground =
  /** A CSS colour or gradient; "transparent" draws nothing. */
  | { type: 'color'; color: string }
  /** A blurred, enlarged copy of the main track's picture. */
  | { type: 'blur'; blurIntensity: number };

export interface ProjectSettings {
  fps: FrameRate;
  canvasSize: CanvasSize;
  /** Absent in older projects, where it counts as "preset". */
  canvasSizeMode?: 'preset' | 'custom';
  lastCustomCanvasSize?: CanvasSize | null;
  /** The size of the first picture that was put on an empty timeline. */
  originalCanvasSize?: CanvasSize | null;
  background: ProjectBackground;
}

export interface ProjectMetadata {
  id: string;
  name: string;
  thumbnail?: string;
  duration: MediaTime;
  createdAt: Date;
  updatedAt: Date;
}

export interface Bookmark {
  time: MediaTime;
  note?: string;
  color?: string;
  /** Absent or 0 marks a single moment. */
  duration?: MediaTime;
}

export interface Scene {
  id: string;
  name: string;
  isMain: boolean;
  tracks: SceneTracks;
  bookmarks: Bookmark[];
  createdAt: Date;
  updatedAt: Date;
}

export interface TimelineViewState {
  zoomLevel: number;
  scrollLeft: number;
  playheadTime: MediaTime;
}

/** Like all records of a cut it is never changed in place: undo keeps the old value, and views compare by identity. */
export interface EditorProject {
  metadata: ProjectMetadata;
  scenes: Scene[];
  currentSceneId: string;
  settings: ProjectSettings;
  version: number;
  timelineViewState?: TimelineViewState;
}

export function buildScene({ name, isMain }: { name: string; isMain: boolean }): Scene {
  const now = new Date();
  const main = createTrack({ id: generateUUID(), type: 'video', name: MAIN_TRACK_NAME });
  return {
    id: generateUUID(),
    name,
    isMain,
    tracks: { overlay: [], main, audio: [] },
    bookmarks: [],
    createdAt: now,
    updatedAt: now,
  };
}

export function buildProject({ id, name }: { id?: string; name: string }): EditorProject {
  const scene = buildScene({ name: MAIN_SCENE_NAME, isMain: true });
  const { createdAt, updatedAt } = scene;
  return {
    metadata: { id: id || generateUUID(), name, duration: ZERO_TIME, createdAt, updatedAt },
    scenes: [scene],
    currentSceneId: scene.id,
    settings: {
      fps: DEFAULT_FPS,
      canvasSize: DEFAULT_CANVAS_SIZE,
      canvasSizeMode: 'preset',
      lastCustomCanvasSize: null,
      originalCanvasSize: null,
      background: { type: 'color', color: DEFAULT_BACKGROUND_COLOR },
    },
    version: CURRENT_PROJECT_VERSION,
  };
}

export function getMainScene({ scenes }: { scenes: readonly Scene[] }): Scene | undefined {
  return scenes.find(scene => scene.isMain);
}

/** The length of the main scene. */
export function computeProjectDuration({ scenes }: { scenes: readonly Scene[] }): MediaTime {
  const scene = getMainScene({ scenes }) ?? scenes[0];
  return scene ? computeTracksDuration(scene.tracks) : ZERO_TIME;
}

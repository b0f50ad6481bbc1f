/*
 * Takes a project from version 0 to 2: first it gets a main scene, then the tracks, bookmarks,
 * metadata and settings that lay scattered are gathered into it. Stored values are read by type,
 * and one of the wrong type gives way to a default. Neither step stores its result; each hands
 * back a new project, and the second also a clean-up for the databases it has read.
 */
import { isRecord } from '@/common/isRecord';
import { MAIN_SCENE_NAME } from '../../model/defaults';
import { generateUUID } from '../../model/ids';
import {
  convertLegacyTracks,
  deleteLegacyTimelines,
  type LegacyMigrationContext,
  loadLegacyContext,
} from './legacyTimelines';
import { asList, asNumber, asRecord, asText, type Plain, type ProjectMigration, recordsIn } from './records';

// The values that the old program assumed. They don't follow today's defaults.
const LEGACY_DEFAULT_FPS = 30;
const LEGACY_DEFAULT_CANVAS_SIZE = { width: 1920, height: 1080 };
const LEGACY_DEFAULT_BLUR_INTENSITY = 8;
const LEGACY_DEFAULT_BACKGROUND_COLOR = '#000000';

/** The first layout had no scenes. */
export const addMainScene = (now = () => new Date()): ProjectMigration => ({
  from: 0,
  to: 1,
  async run({ project }) {
    // The project goes back untouched here, its version included.
    if (asList(project.scenes).length > 0) return { project, skipped: true, reason: 'already has scenes' };
    const updatedAt = now().toISOString();
    const id = generateUUID();
    const scene = {
      id,
      name: MAIN_SCENE_NAME,
      isMain: true,
      tracks: [],
      bookmarks: [],
      createdAt: updatedAt,
      updatedAt,
    };
    // The date goes where readMetadata will look for it, which is the metadata record if there is
    // one and the project itself otherwise.
    const dated = isRecord(project.metadata)
      ? { metadata: { ...project.metadata, updatedAt } }
      : { updatedAt };
    return {
      project: { ...project, ...dated, scenes: [scene], currentSceneId: id, version: 1 },
      skipped: false,
    };
  },
});

function readLegacyDate(value: unknown): string {
  // Anything but a date, text or number becomes an invalid date, and the present moment stands in
  // for that. Without the check toISOString would throw.
  const date = new Date(value instanceof Date ? value : (asText(value) ?? asNumber(value) ?? Number.NaN));
  return (Number.isNaN(date.getTime()) ? new Date() : date).toISOString();
}

function readMetadata(projectId: string, project: Plain): Plain {
  // One source serves all fields: a name missing from the metadata isn't looked for on the
  // project.
  const source = isRecord(project.metadata) ? project.metadata : project;
  return {
    id: asText(source.id) ?? projectId,
    name: asText(source.name) ?? '',
    thumbnail: asText(source.thumbnail),
    createdAt: readLegacyDate(source.createdAt),
    updatedAt: readLegacyDate(source.updatedAt),
  };
}

function convertLegacyBackground({
  background,
  backgroundType,
  backgroundColor,
  blurIntensity,
}: Plain): Plain {
  // The background is either a record or three loose fields. A backgroundType of 'blur' alone
  // gives a blur of 8; any type other than 'blur' gives a colour.
  const given = isRecord(background)
    ? background
    : { type: backgroundType, color: backgroundColor, blurIntensity };
  return given.type === 'blur'
    ? { type: 'blur', blurIntensity: asNumber(given.blurIntensity) ?? LEGACY_DEFAULT_BLUR_INTENSITY }
    : { type: 'color', color: asText(given.color) ?? LEGACY_DEFAULT_BACKGROUND_COLOR };
}

function readSettings(project: Plain): Plain {
  const source = isRecord(project.settings) ? project.settings : project;
  const { width, height } = asRecord(source.canvasSize);
  // One bad side is enough to replace the whole size, so that the default proportions hold.
  const isValidSize = [width, height].every(side => (asNumber(side) ?? 0) > 0);
  return {
    fps: asNumber(source.fps) ?? LEGACY_DEFAULT_FPS,
    canvasSize: isValidSize ? { width, height } : LEGACY_DEFAULT_CANVAS_SIZE,
    background: convertLegacyBackground(source),
    originalCanvasSize: null,
  };
}

function gatherProject(projectId: string, project: Plain, context: LegacyMigrationContext): Plain {
  const known = recordsIn(project.scenes);
  // Without a scene marked as main, the first one takes the project's bookmarks.
  const main = known.find(scene => scene.isMain === true) ?? known[0];
  const scenes = asList(project.scenes).map(scene => {
    // Tracks are looked up by scene id, so a scene without a text id passes through as it is.
    if (!isRecord(scene) || typeof scene.id !== 'string') return scene;
    // Tracks that the scene already holds win over those in its old database.
    const tracks = asList(scene.tracks).length > 0 ? scene.tracks : convertLegacyTracks(scene.id, context);
    const inherited = scene === main ? asList(project.bookmarks) : [];
    // The set drops repeated numbers: [1, 2] in the scene and [2, 3] in the project give [1, 2,
    // 3].
    return { ...scene, tracks, bookmarks: [...new Set([...asList(scene.bookmarks), ...inherited])] };
  });
  // An id that names no scene falls back to the main one, and a project without scenes gets an
  // empty id.
  const current = known.find(({ id }) => id === project.currentSceneId) ?? main;
  return {
    ...project,
    metadata: readMetadata(projectId, project),
    scenes,
    currentSceneId: current?.id ?? '',
    settings: readSettings(project),
    version: 2,
  };
}

/** The second layout kept each scene's tracks in a database of its own. */
export const gatherTimelines: ProjectMigration = {
  from: 1,
  to: 2,
  async run({ projectId, project }) {
    // The same scenes are used for reading and for deleting, so no database is removed that wasn't
    // asked for its tracks, bar the project's own.
    const scenes = recordsIn(project.scenes).filter(({ id }) => typeof id === 'string');
    const context = await loadLegacyContext(projectId, scenes);
    return {
      project: gatherProject(projectId, project, context),
      skipped: false,
      // Left to the caller, since the old databases are needed for another try until the new
      // project is stored.
      cleanUp: () => deleteLegacyTimelines(projectId, scenes),
    };
  },
};

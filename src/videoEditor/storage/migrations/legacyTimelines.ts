/*
 * Reads the timelines that lay in databases of their own, converts their tracks to the second
 * layout and removes the databases. All reading is done by loadLegacyContext, whose two maps let
 * convertLegacyTracks work without waiting, scene by scene. Deletion has to come last, after the
 * converted project is stored. Values that are missing or of the wrong type are replaced by fixed
 * defaults, so a damaged element still converts.
 */
import { removeDatabase } from '@/common/databases';
import { EDITOR_STORE_NAMES, mediaDatabaseName } from '@/common/editorStores';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { editorLog } from '../../log';
import { asNumber, asText, type Plain, recordsIn } from './records';

/**
 * Holds the tracks under their scene's id and the type of each media record under the media's id.
 */
export interface LegacyMigrationContext {
  legacyTracksBySceneId: Map<unknown, Plain[]>;
  mediaTypesById: Map<unknown, unknown>;
}

/**
 * Project 'p' gives 'video-editor-timelines-p', and its scene 's' gives
 * 'video-editor-timelines-p-s'.
 */
const timelineDatabase = (...ids: unknown[]) => ['video-editor-timelines', ...ids].join('-');
const readTimeline = (dbName: string) =>
  new ObjectStoreAdapter<Plain>({ dbName, storeName: 'timeline' }).get('timeline');

async function loadLegacySceneTracks(projectId: string, scene: Plain): Promise<Plain[]> {
  const own = await readTimeline(timelineDatabase(projectId, scene.id));
  // Only the main scene may fall back to the project's own timeline; otherwise every scene without
  // one would get a copy of it.
  const timeline = own ?? (scene.isMain === true ? await readTimeline(timelineDatabase(projectId)) : null);
  return recordsIn(timeline?.tracks);
}

export async function loadLegacyContext(projectId: string, scenes: Plain[]): Promise<LegacyMigrationContext> {
  // Promise.all keeps the order of the scenes, so the tracks can be matched to them by index
  // below.
  const tracks = await Promise.all(scenes.map(scene => loadLegacySceneTracks(projectId, scene)));
  const mediaRecords = new ObjectStoreAdapter<Plain>({
    dbName: mediaDatabaseName(projectId),
    storeName: EDITOR_STORE_NAMES.mediaMetadata,
  });
  // Media types matter only for converting elements, so without any track the media database isn't
  // read.
  const media = tracks.flat().length > 0 ? await mediaRecords.getAll() : [];
  return {
    legacyTracksBySceneId: new Map(scenes.map((scene, index) => [scene.id, tracks[index] ?? []])),
    mediaTypesById: new Map(media.map(({ id, type }) => [id, type])),
  };
}

export async function deleteLegacyTimelines(projectId: string, scenes: Plain[]): Promise<void> {
  const names = [timelineDatabase(projectId), ...scenes.map(({ id }) => timelineDatabase(projectId, id))];
  // A failure is logged and not passed on: what is left over is no reason to fail a migration
  // whose result is kept.
  await Promise.all(names.map(removeDatabase)).catch(error =>
    editorLog.error(`V1→V2 migration cleanup failed for project ${projectId}:`, error),
  );
}

const numberOrZero = (value: unknown) => asNumber(value) ?? 0;
/**
 * The first choice is also the default for anything unknown, so its place matters: a textAlign of
 * 'justify' becomes 'left'.
 */
const oneOf = (value: unknown, ...choices: string[]) =>
  choices.find(choice => choice === value) ?? choices[0];
const named = ({ id, name }: Plain) => ({ id: asText(id) ?? '', name: asText(name) ?? '' });

const placed = (element: Plain) => ({
  ...named(element),
  duration: numberOrZero(element.duration),
  startTime: numberOrZero(element.startTime),
  trimStart: numberOrZero(element.trimStart),
  trimEnd: numberOrZero(element.trimEnd),
});

/**
 * Text hands in its element, media hands in nothing and so gets the centre values: position 0, no
 * rotation, full opacity.
 */
const drawn = ({ x, y, rotation, opacity }: Plain = {}) => ({
  hidden: false,
  opacity: asNumber(opacity) ?? 1,
  transform: {
    scale: 1,
    position: { x: numberOrZero(x), y: numberOrZero(y) },
    rotate: numberOrZero(rotation),
  },
});

/**
 * Elements of another type than the one asked for are dropped from the track.
 */
const elementsOf = (track: Plain, type: string) =>
  recordsIn(track.elements).filter(element => element.type === type);
const hasMedia = ({ mediaId }: Plain) => typeof mediaId === 'string';

function convertLegacyMediaTrack(
  track: Plain,
  isMain: boolean,
  { mediaTypesById }: LegacyMigrationContext,
): Plain {
  // Elements without a media id are dropped. An element is an image only if its media record says
  // so, so one whose record is missing becomes a video.
  const elements = elementsOf(track, 'media')
    .filter(hasMedia)
    .map(element => ({
      ...placed(element),
      ...drawn(),
      mediaId: element.mediaId,
      ...(mediaTypesById.get(element.mediaId) === 'image'
        ? { type: 'image' }
        : { type: 'video', muted: element.muted === true }),
    }));
  return { ...named(track), type: 'video', elements, isMain, muted: false, hidden: false };
}

function convertLegacyTextTrack(track: Plain): Plain {
  const elements = elementsOf(track, 'text').map(element => ({
    ...placed(element),
    ...drawn(element),
    type: 'text',
    content: asText(element.content) ?? '',
    fontSize: asNumber(element.fontSize) ?? 16,
    fontFamily: asText(element.fontFamily) ?? 'Arial',
    color: asText(element.color) ?? '#000000',
    background: {
      enabled: false,
      color: asText(element.backgroundColor) ?? 'transparent',
      cornerRadius: 0,
      paddingX: 8,
      paddingY: 4,
      offsetX: 0,
      offsetY: 0,
    },
    textAlign: oneOf(element.textAlign, 'left', 'center', 'right'),
    fontWeight: oneOf(element.fontWeight, 'normal', 'bold'),
    fontStyle: oneOf(element.fontStyle, 'normal', 'italic'),
    textDecoration: oneOf(element.textDecoration, 'none', 'underline', 'line-through'),
  }));
  return { ...named(track), type: 'text', elements, hidden: false };
}

function convertLegacyAudioTrack(track: Plain): Plain {
  // No look-up of the media type is needed here. The volume is still a gain, where 1 leaves the
  // sound as it is.
  const elements = elementsOf(track, 'audio')
    .filter(hasMedia)
    .map(element => ({
      ...placed(element),
      type: 'audio',
      sourceType: 'upload',
      mediaId: element.mediaId,
      volume: 1,
    }));
  return { ...named(track), type: 'audio', elements, muted: false };
}

/**
 * A track without a type goes by its first element, and an empty one has no kind at all.
 */
const kindOf = (track: Plain) => track.type ?? recordsIn(track.elements)[0]?.type;

/** The main track is the one that says so, else the lowest with media, since it is drawn below all others. */
export function convertLegacyTracks(sceneId: string, context: LegacyMigrationContext): Plain[] {
  const tracks = context.legacyTracksBySceneId.get(sceneId) ?? [];
  // Whatever is neither text nor audio counts as media, even an empty track without a type, so
  // each track has exactly one converter.
  const mediaTracks = tracks.filter(track => kindOf(track) !== 'text' && kindOf(track) !== 'audio');
  const main = mediaTracks.find(track => track.isMain === true) ?? mediaTracks.at(-1);
  return tracks.map(track => {
    // Comparing by identity marks at most one track as main, even if several claim to be. Without
    // media tracks none is marked.
    if (mediaTracks.includes(track)) return convertLegacyMediaTrack(track, track === main, context);
    return kindOf(track) === 'text' ? convertLegacyTextTrack(track) : convertLegacyAudioTrack(track);
  });
}

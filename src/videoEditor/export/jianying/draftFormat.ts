/*
 * Builds the two records that make up a draft: the content with its canvas, materials and tracks,
 * and the meta data with the draft's place, times and imported files. Nearly all fields are
 * constants, and the rest comes from the callers, who have already converted times to
 * microseconds. Materials and segments take their ids and time conversion from here as well. The
 * types of both records are derived from the functions that build them, so changing a field there
 * changes the type too.
 */
import { generateUUID } from '../../model/ids';
import type { CanvasSize } from '../../model/project';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { UsedMaterials } from './materials';
import type { DraftTrack } from './segments';

// The records of a draft as Jianying writes them itself, down to the order of their keys. Times are whole microseconds.

export const newDraftId = () => generateUUID().toUpperCase();

/**
 * Rounds to the nearest whole number, so two frames at 30 fps become 66,667. A length converted by
 * itself can miss the next clip's start by one; converting both ends and subtracting keeps
 * neighbours together.
 */
export const toMicroseconds = (time: MediaTime) => Math.round((time * 1_000_000) / TICKS_PER_SECOND);

/**
 * The trim matters for lists that start and end with a line break, which would otherwise yield an
 * empty name at either end.
 */
const words = (text: string) => text.trim().split(/\s+/);
/**
 * Each name gets an array of its own, made anew on each call, so drafts share none.
 */
const emptyLists = (names: string[]) => Object.fromEntries(names.map(name => [name, []]));

const keyframeKinds = words('adjusts audios effects filters handwrites stickers texts videos');

/**
 * A draft carries a list for each of these 45 kinds, empty or not. The keys of `UsedMaterials`
 * must be among them, or a draft would gain a list of an unlisted kind.
 */
const materialKinds = words(`
  ai_translates audio_balances audio_effects audio_fades audio_track_indexes audios beats canvases chromas
  color_curves digital_humans drafts effects flowers green_screens handwrites hsl images log_color_wheels
  loudnesses manual_deformations masks material_animations material_colors multi_language_refs placeholders
  plugin_effects primary_color_wheels realtime_denoises shapes smart_crops smart_relights sound_channel_mappings
  speeds stickers tail_leaders text_templates texts time_marks transitions video_effects video_trackings videos
  vocal_beautifys vocal_separations
`);

/**
 * A function rather than a constant, as `draftContent` puts it in two places and each gets its own
 * object.
 */
const platform = () => ({ app_id: 3704, app_source: 'lv', app_version: '5.9.0', os: 'windows' });

const config = () => ({
  adjust_max_index: 1,
  attachment_info: [],
  combination_max_index: 1,
  export_range: null,
  extract_audio_last_index: 1,
  lyrics_recognition_id: '',
  lyrics_sync: true,
  lyrics_taskinfo: [],
  maintrack_adsorb: false,
  material_save_mode: 0,
  multi_language_current: 'none',
  multi_language_list: [],
  multi_language_main: 'none',
  multi_language_mode: 'none',
  original_sound_last_index: 1,
  record_audio_last_index: 1,
  sticker_max_index: 1,
  subtitle_keywords_config: null,
  subtitle_recognition_id: '',
  subtitle_sync: true,
  subtitle_taskinfo: [],
  system_font_list: [],
  video_mute: false,
  zoom_info_params: null,
});

interface Content {
  canvas: CanvasSize;
  fps: number;
  /**
   * In microseconds, like `tm_duration` in the meta data.
   */
  duration: number;
  materials: UsedMaterials;
  /**
   * From the bottom up; a track's position is also the `render_index` of its segments.
   */
  tracks: DraftTrack[];
}

export type DraftContent = ReturnType<typeof draftContent>;

/**
 * The used materials are spread after the empty lists and replace those of the same name. In the
 * other order the draft would lose its materials. The id is new on each call, so two builds of one
 * project differ.
 */
export const draftContent = ({ canvas, fps, duration, materials, tracks }: Content) => ({
  canvas_config: { width: canvas.width, height: canvas.height, ratio: 'original' },
  color_space: 0,
  config: config(),
  cover: null,
  create_time: 0,
  duration,
  extra_info: null,
  fps,
  free_render_index_mode_on: false,
  group_container: null,
  id: newDraftId(),
  keyframe_graph_list: [],
  keyframes: emptyLists(keyframeKinds),
  last_modified_platform: platform(),
  platform: platform(),
  materials: { ...emptyLists(materialKinds), ...materials },
  mutable_config: null,
  name: '',
  new_version: '110.0.0',
  relationships: [],
  render_index_track_mode_on: false,
  retouch_cover: null,
  source: 'default',
  static_cover_image_path: '',
  time_marks: null,
  tracks,
  update_time: 0,
  version: 360000,
});

export interface DraftPlace {
  /** The folder's name. */
  draftName: string;
  /** The directory that the folder lies in. */
  draftRoot: string;
  /**
   * The folder's full path, made of the root and the name, such as `D:\d`.
   */
  draftDir: string;
  /**
   * Milliseconds since 1970. The records hold it as whole seconds or, times 1000, as microseconds.
   */
  nowMs: number;
}

/** A file's entry in Jianying's own list of imports. Some versions call a file without one lost. */
export interface DraftFile {
  /**
   * Materials refer to it as their `local_material_id`, so it must stay the same for all materials
   * that play the file.
   */
  id: string;
  /**
   * The name the user knows, such as `a/b.mp4`, and not that of the copy.
   */
  name: string;
  path: string;
  kind: 'video' | 'photo' | 'music';
  /**
   * In microseconds, 0 when the media's length isn't known.
   */
  duration: number;
  width: number;
  height: number;
}

const unset = () => ({ duration: -1, start: -1 });

/**
 * With `nowMs` at 1_500, the two times in seconds are 1 and `import_time_ms` is 1_500_000.
 */
const importedFile = ({ id, name, path, kind, duration, width, height }: DraftFile, nowMs: number) => ({
  create_time: Math.floor(nowMs / 1000),
  duration,
  extra_info: name,
  file_Path: path,
  height,
  id,
  import_time: Math.floor(nowMs / 1000),
  import_time_ms: nowMs * 1000,
  item_source: 1,
  md5: '',
  metetype: kind,
  roughcut_time_range: unset(),
  sub_time_range: unset(),
  type: 0,
  width,
});

export type DraftMeta = ReturnType<typeof draftMeta>;

/**
 * Files go into the group of type 0, the first of `draft_materials`, and the other groups stay
 * empty. `draft_id` is drawn separately from the content's `id`, so the two differ.
 */
export const draftMeta = (
  { draftName, draftRoot, draftDir, nowMs }: DraftPlace,
  duration: number,
  files: readonly DraftFile[],
) => ({
  cloud_package_completed_time: '',
  draft_cloud_capcut_purchase_info: '',
  draft_cloud_last_action_download: false,
  draft_cloud_materials: [],
  draft_cloud_purchase_info: '',
  draft_cloud_template_id: '',
  draft_cloud_tutorial_info: '',
  draft_cloud_videocut_purchase_info: '',
  draft_cover: '',
  draft_deeplink_url: '',
  draft_enterprise_info: {
    draft_enterprise_extra: '',
    draft_enterprise_id: '',
    draft_enterprise_name: '',
    enterprise_material: [],
  },
  draft_fold_path: draftDir,
  draft_id: newDraftId(),
  draft_is_ai_packaging_used: false,
  draft_is_ai_shorts: false,
  draft_is_ai_translate: false,
  draft_is_article_video_draft: false,
  draft_is_from_deeplink: 'false',
  draft_is_invisible: false,
  draft_materials: [0, 1, 2, 3, 6, 7, 8].map(type => ({
    type,
    value: type === 0 ? files.map(file => importedFile(file, nowMs)) : [],
  })),
  draft_materials_copied_info: [],
  draft_name: draftName,
  draft_new_version: '',
  draft_removable_storage_device: '',
  draft_root_path: draftRoot,
  draft_segment_extra_info: [],
  draft_type: '',
  tm_draft_cloud_completed: '',
  tm_draft_cloud_modified: 0,
  tm_draft_removed: 0,
  tm_duration: duration,
  tm_draft_create: nowMs * 1000,
  tm_draft_modified: nowMs * 1000,
});

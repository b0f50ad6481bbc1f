/*
 * Turns media, sounds, transitions and texts into the material records that segments refer to by
 * id. A copied file is described once, and the video and audio materials made from it take over
 * its id and path. Each call draws a new id, so sharing a material between clips is up to the
 * caller. Lengths of media arrive in seconds and those of fades and transitions in the editor's
 * ticks, and both leave as microseconds.
 */
import { formatHex, rgb } from 'culori';
import { FULL_CROP_RECT } from '../../geometry/crop';
import type { AudibleElement, CropRect, TextElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { clamp } from '../../model/numbers';
import { readTextParam } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import { type FadeSide, shareFades } from '../../model/sound';
import type { MediaTime } from '../../model/time';
import { readTextBackground, readTextParams } from '../../text/readText';
import { type DraftFile, newDraftId, toMicroseconds } from './draftFormat';

export type DraftMedia = Pick<
  MediaAsset,
  'id' | 'name' | 'type' | 'width' | 'height' | 'duration' | 'hasAudio'
> & {
  file?: Blob;
};

/** The lists of a draft's materials that get entries. */
export interface UsedMaterials {
  /**
   * The keys are those of the draft itself and replace the empty lists of the same name.
   */
  videos: ReturnType<typeof videoMaterial>[];
  audios: ReturnType<typeof audioMaterial>[];
  speeds: ReturnType<typeof speedMaterial>[];
  audio_fades: ReturnType<typeof fadeMaterial>[];
  transitions: ReturnType<typeof transitionMaterial>[];
  texts: ReturnType<typeof textMaterial>[];
}

/** Three hours: how far a picture can be drawn out. */
const PHOTO_DURATION = 3 * 3600 * 1_000_000;

/**
 * Media are measured in seconds, unlike elements, so `toMicroseconds` would be wrong here: 2.5
 * becomes 2,500,000. An unknown length counts as 0.
 */
const durationOf = ({ duration = 0 }: DraftMedia) => Math.round(duration * 1_000_000);

/**
 * An unknown size is given as 0 here, whereas `videoMaterial` falls back to the canvas.
 */
export const draftFile = (media: DraftMedia, path: string): DraftFile => ({
  id: newDraftId(),
  name: media.name,
  path,
  kind: ({ image: 'photo', audio: 'music', video: 'video' } as const)[media.type],
  duration: durationOf(media),
  width: media.width ?? 0,
  height: media.height ?? 0,
});

/**
 * The crop is given in shares of the picture and written as four corners: x = 0.25 with width 0.5
 * puts the left corners at 0.25 and the right ones at 0.75. As it is part of the material, clips
 * with different crops can't share one.
 */
export function videoMaterial(
  media: DraftMedia,
  { id: fileId, path }: DraftFile,
  canvas: CanvasSize,
  { x, y, width, height }: CropRect = FULL_CROP_RECT,
) {
  // Used for both `id` and `material_id`, which have to be equal; `local_material_id` names the
  // file instead.
  const id = newDraftId();
  const isPhoto = media.type === 'image';
  return {
    audio_fade: null,
    category_id: '',
    category_name: 'local',
    check_flag: 63487,
    crop: {
      upper_left_x: x,
      upper_left_y: y,
      upper_right_x: x + width,
      upper_right_y: y,
      lower_left_x: x,
      lower_left_y: y + height,
      lower_right_x: x + width,
      lower_right_y: y + height,
    },
    crop_ratio: 'free',
    crop_scale: 1,
    duration: isPhoto ? PHOTO_DURATION : durationOf(media),
    height: media.height ?? canvas.height,
    id,
    local_material_id: fileId,
    material_id: id,
    material_name: media.name,
    media_path: '',
    path,
    type: isPhoto ? 'photo' : 'video',
    width: media.width ?? canvas.width,
  };
}

/**
 * Takes any media with sound: a film whose sound is used by itself gets this material with the
 * film's file.
 */
export function audioMaterial(media: DraftMedia, { id: fileId, path }: DraftFile) {
  const id = newDraftId();
  return {
    category_id: '',
    category_name: 'local',
    check_flag: 3,
    duration: durationOf(media),
    id,
    local_material_id: fileId,
    music_id: id,
    name: media.name,
    path,
    source_platform: 0,
    type: 'extract_music',
    wave_points: [],
  };
}

/**
 * `speed` is a plain factor, 2 for twice as fast, and belongs to the same clip's `speed` in its
 * segment.
 */
export const speedMaterial = (speed: number) => ({
  curve_speed: null,
  id: newDraftId(),
  mode: 0,
  speed,
  type: 'speed',
});

/** A draft's fades can't overlap. */
export function splitFades({ fadeIn, fadeOut, duration }: Pick<AudibleElement, FadeSide | 'duration'>) {
  // Missing, negative and non-finite times become 0, and others whole ticks, before the fades are
  // shared out.
  const counted = (time = 0) => (Number.isFinite(time) && time > 0 ? Math.round(time) : 0);
  // Fades of 6 s and 4 s in a clip of 5 s come out as 3 s and 2 s.
  return shareFades({ fadeIn: counted(fadeIn), fadeOut: counted(fadeOut), duration: counted(duration) });
}

/**
 * Expects fades that `splitFades` has already fitted to the clip; nothing is checked here.
 */
export const fadeMaterial = (fadeIn: MediaTime, fadeOut: MediaTime) => ({
  id: newDraftId(),
  fade_in_duration: toMicroseconds(fadeIn),
  fade_out_duration: toMicroseconds(fadeOut),
  fade_type: 0,
  type: 'audio_fade',
});

interface JianyingTransition {
  name: string;
  resourceId: string;
  effectId: string;
  /**
   * Written to the draft as `is_overlap`. The dissolve and the wipes have it on, the two dips off.
   */
  isOverlap: boolean;
}

/** Jianying's transitions, by the editor's type. */
export const JIANYING_TRANSITIONS = new Map<string, JianyingTransition>([
  ['dissolve', { name: '叠化', resourceId: '6724845717472416269', effectId: '322577', isOverlap: true }],
  ['dip-black', { name: '闪黑', resourceId: '6724239388189921806', effectId: '321493', isOverlap: false }],
  ['dip-white', { name: '闪白', resourceId: '6724845376098013708', effectId: '322575', isOverlap: false }],
  [
    'wipe-left',
    { name: '向左擦除', resourceId: '6724849999336706573', effectId: '2917283', isOverlap: true },
  ],
  [
    'wipe-right',
    { name: '向右擦除', resourceId: '6724849898857959950', effectId: '2917284', isOverlap: true },
  ],
  ['wipe-up', { name: '向上擦除', resourceId: '6724849456891564557', effectId: '2917281', isOverlap: true }],
  [
    'wipe-down',
    { name: '向下擦除', resourceId: '6724849752921346573', effectId: '2917282', isOverlap: true },
  ],
]);

/**
 * Takes an entry of `JIANYING_TRANSITIONS`, so a type without one has to be sorted out before.
 */
export const transitionMaterial = (
  { name, resourceId, effectId, isOverlap }: JianyingTransition,
  duration: MediaTime,
) => ({
  category_id: '',
  category_name: '',
  duration: toMicroseconds(duration),
  effect_id: effectId,
  id: newDraftId(),
  is_overlap: isOverlap,
  name,
  platform: 'all',
  resource_id: resourceId,
  type: 'transition',
});

/** White when it is no colour. */
function solidFill(text: string) {
  // `rgb` gives `undefined` for text it can't parse, and the defaults of 1 then make opaque white.
  // Colours from a wider gamut can have components outside 0 to 1, hence the clamp.
  const { r = 1, g = 1, b = 1, alpha = 1 } = rgb(text.trim()) ?? {};
  return { alpha, color: [r, g, b].map(component => clamp(component, 0, 1)) };
}

/**
 * Returns `undefined` without a background, which spreads to nothing in `textMaterial`. The
 * radius, size and offsets are constants, which is why other shapes are listed as dropped.
 */
function textBackground(element: TextElement) {
  const { enabled, color } = readTextBackground({ element });
  // `false` when the background is off and `undefined` when the colour can't be read; both end in
  // the return below.
  const parsed = enabled && rgb(color.trim());
  if (!parsed) return undefined;
  return {
    background_style: 1,
    background_color: formatHex(parsed),
    background_alpha: parsed.alpha ?? 1,
    background_round_radius: 0,
    background_height: 0.14,
    background_width: 0.14,
    background_horizontal_offset: 0,
    background_vertical_offset: 0,
  };
}

/**
 * The text and its look are stored as JSON inside a string, so they are encoded a second time when
 * the draft is written. Alignment becomes a number, with 2 for right. Spacing stays fixed whatever
 * the element says, and the list of dropped features names the texts that this changes.
 */
export function textMaterial(element: TextElement) {
  const {
    content: text,
    fontSize,
    fontWeight,
    fontStyle,
    textDecoration,
    textAlign,
  } = readTextParams({ element });
  const solid = solidFill(readTextParam(element.params, 'color', '#ffffff'));
  const background = textBackground(element);
  // One style covers the whole text, so its range must end at the text's length.
  const style = {
    fill: { alpha: 1, content: { render_type: 'solid', solid } },
    // Jianying counts the units of UTF-16, of which an emoji has two.
    range: [0, text.length],
    size: fontSize,
    bold: fontWeight === 'bold',
    italic: fontStyle === 'italic',
    underline: textDecoration === 'underline',
    strokes: [],
  };
  return {
    id: newDraftId(),
    content: JSON.stringify({ styles: [style], text }),
    typesetting: 0,
    alignment: { left: 0, center: 1, right: 2 }[textAlign],
    letter_spacing: 0,
    line_spacing: 0.02,
    line_feed: 1,
    line_max_width: 0.82,
    force_apply_line_max_width: false,
    check_flag: background ? 23 : 7,
    type: 'text',
    global_alpha: 1,
    ...background,
  };
}

/*
 * Describes where and how materials are played: segments with their times, speed, volume and
 * placement, gathered in tracks. Callers collect the facts of each segment first, and `draftTrack`
 * turns them into records once the track's index is known. Materials are referred to by id alone,
 * so they have to end up in the same draft.
 */
import { elementAtRest } from '../../animation/rest';
import type { VisualElement } from '../../model/elements';
import { clamp } from '../../model/numbers';
import type { CanvasSize } from '../../model/project';
import { resolveOpacity, resolveTransform } from '../../render/elementLook';
import { newDraftId } from './draftFormat';

/**
 * In whole microseconds, on the timeline for a target and in the media for a source.
 */
export interface TimeRange {
  start: number;
  duration: number;
}

/** The clip as it is at rest: keyframes aren't exported. Jianying counts offsets in halves of the canvas, upwards. */
export function clipOf(element: VisualElement, canvas: CanvasSize) {
  // Opacity and transform are both read from this still copy, so they show the same moment.
  const atRest = elementAtRest(element);
  const { position, scaleX, scaleY, rotate } = resolveTransform(atRest);
  // Mirroring is kept apart from size: a scale of -1 becomes a flip and 1. Subtracting from 0
  // rather than negating gives a centred clip 0 and not -0.
  return {
    alpha: clamp(resolveOpacity(atRest), 0, 1),
    flip: { horizontal: scaleX < 0, vertical: scaleY < 0 },
    rotation: rotate,
    scale: { x: Math.abs(scaleX), y: Math.abs(scaleY) },
    transform: { x: position.x / (canvas.width / 2), y: (0 - position.y) / (canvas.height / 2) },
  };
}

export interface SegmentFacts {
  /**
   * The main material: a video, an audio or a text. Speeds, fades and transitions go into
   * `references`.
   */
  materialId: string;
  target: TimeRange;
  /** A text plays no source. */
  source?: TimeRange;
  /**
   * With a rate of 2 the source range is twice as long as the target.
   */
  rate?: number;
  /**
   * A linear gain, 1 when left out: -20 dB is 0.1 and silence 0.
   */
  volume?: number;
  references: string[];
  /** Given for elements that are seen. */
  clip?: ReturnType<typeof clipOf>;
}

/**
 * A missing source or clip is written as `null`, not left out.
 */
function draftSegment(
  { materialId, target, source, rate = 1, volume = 1, references, clip }: SegmentFacts,
  trackIndex: number,
) {
  return {
    enable_adjust: true,
    enable_color_correct_adjust: false,
    enable_color_curves: true,
    enable_color_match_adjust: false,
    enable_color_wheels: true,
    enable_lut: true,
    enable_smart_color_adjust: false,
    last_nonzero_volume: 1,
    reverse: false,
    track_attribute: 0,
    track_render_index: 0,
    visible: true,
    id: newDraftId(),
    material_id: materialId,
    target_timerange: target,
    common_keyframes: [],
    keyframe_refs: [],
    source_timerange: source ?? null,
    speed: rate,
    volume,
    extra_material_refs: references,
    is_tone_modify: false,
    render_index: trackIndex,
    clip: clip ?? null,
    // While it is on, Jianying takes the horizontal scale for both.
    ...(clip && { uniform_scale: { on: clip.scale.x === clip.scale.y, value: 1 } }),
  };
}

export type DraftTrackType = 'video' | 'text' | 'audio';

export type DraftTrack = ReturnType<typeof draftTrack>;

/**
 * The index counts from 0 and is passed on as each segment's `render_index`, while the name counts
 * from 1 across all types: a text track at index 2 is `text-3`. A muted track keeps its segments
 * and their volume.
 */
export const draftTrack = (
  type: DraftTrackType,
  index: number,
  muted: boolean,
  segments: SegmentFacts[],
) => ({
  attribute: muted ? 1 : 0,
  flag: 0,
  id: newDraftId(),
  is_default_name: false,
  name: `${type}-${index + 1}`,
  segments: segments.map(segment => draftSegment(segment, index)),
  type,
});

/*
 * Works out from the selected keyframes which curve segments can be edited, or the reason why none
 * can. The selection is first checked as a whole (one element, present, not locked), then split by
 * property, and each property is resolved to the segment between a keyframe and its next. The
 * first failure makes the entire state unavailable. The result carries what is needed both to show
 * a curve and to write it back.
 */
import { type CubicBezier, keyframeSegmentToCubicBezier } from '../../../animation/bezier';
import {
  findKeyframeContext,
  getCurveChannels,
  getPropertyKeyframeTime,
  type KeyframeContext,
} from '../../../animation/readKeyframes';
import type { ElementRef, TimelineElement } from '../../../model/elements';
import type { Keyframe, KeyframeRef } from '../../../model/keyframes';
import { findElement, findTrack, type SceneTracks } from '../../../model/tracks';

/**
 * With the control points at thirds of the diagonal, x and y stay equal to t, so the pace is even
 * and both handles stand clear of the ends.
 */
export const LINEAR_CURVE: CubicBezier = [1 / 3, 1 / 3, 2 / 3, 2 / 3];
const CURVE_FLAT_EPSILON = 1e-6;

const MESSAGES = {
  'no-keyframe-selected': '选择一个关键帧以编辑其曲线。',
  'selected-element-missing': '无法解析所选关键帧。',
  'selected-keyframes-span-multiple-elements': '所选关键帧必须位于同一元素上。',
  'selected-track-is-locked': '所选关键帧所在的轨道已锁定。',
  'multiple-keyframes-selected': '每个属性最多选择两个相邻关键帧。',
  'selected-element-has-no-animations': '所选关键帧没有可编辑的曲线图。',
  'selected-keyframe-has-no-scalar-channel': '所选关键帧没有可编辑的曲线通道。',
  'selected-keyframe-missing-on-channel': '所选关键帧不能作为曲线片段编辑。',
  'selected-keyframe-has-no-next-segment': '请选择一个有后续片段的关键帧。',
  'selected-keyframes-are-not-adjacent': '所选关键帧在每个属性上必须相邻。',
  'selected-segment-is-hold': '保持片段的值是固定的，缓动在此处不起作用。',
  'selected-segment-is-flat': '两个关键帧处于同一时间点，无法编辑该片段。',
};

type Reason = keyof typeof MESSAGES;

/** From a keyframe of one property to its next. */
export interface CurveSegment {
  propertyPath: string;
  /** The component whose curve is shown. */
  context: KeyframeContext;
  /** The components to which the curve is written: all four of a colour. */
  allContexts: KeyframeContext[];
  cubicBezier: CubicBezier;
  referenceSpanValue: number;
}

export interface ReadyCurve extends ElementRef {
  status: 'ready';
  element: TimelineElement;
  segments: CurveSegment[];
  /**
   * The first segment's curve stands for all of them in the editor, even where the others differ.
   * A commit writes the edited curve to all segments.
   */
  cubicBezier: CubicBezier;
}

export type CurveEditorState = ReadyCurve | { status: 'unavailable'; reason: Reason; message: string };

/**
 * A missing next key counts as no change, so such a component sorts behind those that move.
 */
const change = (from?: Keyframe | null, to?: Keyframe | null) =>
  from && to ? Math.abs(to.value - from.value) : 0;

/** The height of a segment between two equal values: that of the nearest one that changes, earlier ones first. */
export function computeReferenceSpanValue({ channel: { keys }, keyframeIndex }: KeyframeContext): number {
  // Entry i is the change from key i to the next, and the last entry is 0. For the values 0, 10,
  // 10, 40 and index 1 the list is 10, 0, 30, 0. The segment's own entry is left out and the
  // search order is 10, 30, 0, which gives 10. If nothing changes at all, the height is 1.
  const changes = keys.map((key, index) => change(key, keys[index + 1]));
  const nearestFirst = [...changes.slice(0, keyframeIndex).reverse(), ...changes.slice(keyframeIndex + 1)];
  return nearestFirst.find(amount => amount > CURVE_FLAT_EPSILON) ?? 1;
}

function resolveCurveSegment(
  { animations }: TimelineElement,
  propertyPath: string,
  ids: string[],
): CurveSegment | Reason {
  // Two keyframes can mark the ends of one segment; a third would make it unclear which segment is
  // meant.
  if (ids.length > 2) return 'multiple-keyframes-selected';
  if (!animations) return 'selected-element-has-no-animations';
  const property = { animations, propertyPath };
  const channels = getCurveChannels(property)?.channels;
  if (!channels) return 'selected-keyframe-has-no-scalar-channel';

  // A keyframe whose time can't be found sorts last, so it doesn't become the segment's left end
  // while the other one has a time.
  const timeOf = (keyframeId: string) =>
    getPropertyKeyframeTime({ ...property, keyframeId }) ?? Number.MAX_VALUE;
  // The order of selection doesn't matter: the earlier keyframe starts the segment, and the
  // second, if there is one, is only checked against its next key.
  const [keyframeId = '', secondId] = ids.toSorted((a, b) => timeOf(a) - timeOf(b));
  // Components without this keyframe drop out here, as flatMap removes the empty array.
  const allContexts = channels.flatMap(
    ({ componentKey }) => findKeyframeContext({ ...property, componentKey, keyframeId }) ?? [],
  );
  // A component that stands still has no curve to read.
  const [context] = allContexts.toSorted(
    (a, b) => change(b.keyframe, b.nextKey) - change(a.keyframe, a.nextKey),
  );
  if (!context) return 'selected-keyframe-missing-on-channel';
  const { keyframe: leftKey, nextKey: rightKey } = context;
  if (!rightKey) return 'selected-keyframe-has-no-next-segment';
  if (secondId && secondId !== rightKey.id) return 'selected-keyframes-are-not-adjacent';
  if (leftKey.segmentToNext === 'step') return 'selected-segment-is-hold';

  const referenceSpanValue = computeReferenceSpanValue(context);
  const stored = keyframeSegmentToCubicBezier({ leftKey, rightKey, referenceSpanValue });
  if (!stored) return 'selected-segment-is-flat';
  // A linear segment may still have handles stored, but they have no effect, so the plain diagonal
  // is shown. The check above runs first and refuses flat segments of this kind too.
  const cubicBezier = leftKey.segmentToNext === 'linear' ? LINEAR_CURVE : stored;
  return { propertyPath, context, allContexts, cubicBezier, referenceSpanValue };
}

/** The segments that the selected keyframes stand for, one for each property, or why there are none. */
export function resolveCurveEditorState({
  tracks,
  selectedKeyframes,
}: {
  tracks: SceneTracks | undefined;
  selectedKeyframes: readonly KeyframeRef[];
}): CurveEditorState {
  // The const assertion keeps the status as a literal type, by which callers tell the two kinds of
  // state apart.
  const refuse = (reason: Reason) => ({ status: 'unavailable', reason, message: MESSAGES[reason] }) as const;
  const [first] = selectedKeyframes;
  if (!first) return refuse('no-keyframe-selected');
  // The first keyframe fixes the track and the element; the others are compared with it further
  // down.
  const { trackId, elementId } = first;
  const element = tracks && findElement(tracks, { trackId, elementId });
  if (!element) return refuse('selected-element-missing');
  if (findTrack(tracks, trackId)?.locked) return refuse('selected-track-is-locked');
  if (selectedKeyframes.some(ref => ref.trackId !== trackId || ref.elementId !== elementId))
    return refuse('selected-keyframes-span-multiple-elements');

  const segments: CurveSegment[] = [];
  // The Set visits each property once, in the order of selection, so the property selected first
  // provides the curve that is shown.
  for (const path of new Set(selectedKeyframes.map(ref => ref.propertyPath))) {
    const ids = selectedKeyframes.filter(ref => ref.propertyPath === path).map(ref => ref.keyframeId);
    const segment = resolveCurveSegment(element, path, ids);
    if (typeof segment === 'string') return refuse(segment);
    segments.push(segment);
  }
  return {
    status: 'ready',
    trackId,
    elementId,
    element,
    segments,
    cubicBezier: segments[0]?.cubicBezier ?? LINEAR_CURVE,
  };
}

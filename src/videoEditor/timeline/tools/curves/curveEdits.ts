import { type CubicBezier, cubicBezierToKeyframeHandles } from '../../../animation/bezier';
import { patchKeyframeCurve } from '../../../animation/editKeyframes';
import type { KeyframeContext } from '../../../animation/readKeyframes';
import type { ElementAnimations, KeyframeCurvePatch } from '../../../model/keyframes';
import type { KeyframeCurveUpdate } from '../../edits/keyframeCommands';
import type { ReadyCurve } from './curveState';

const LINEAR_TOLERANCE = 0.001;

export const isLinearCurve = ([x1, y1, x2, y2]: CubicBezier) =>
  Math.abs(x1 - y1) < LINEAR_TOLERANCE && Math.abs(x2 - y2) < LINEAR_TOLERANCE;

function buildCurveCommitPatches(
  { keyframe: leftKey, nextKey: rightKey }: KeyframeContext,
  cubicBezier: CubicBezier,
  referenceSpanValue: number,
): { keyframeId: string; patch: KeyframeCurvePatch }[] {
  if (!rightKey) return [];
  const handles = isLinearCurve(cubicBezier)
    ? null
    : cubicBezierToKeyframeHandles({ leftKey, rightKey, cubicBezier, referenceSpanValue });
  return [
    {
      keyframeId: leftKey.id,
      patch: { segmentToNext: handles ? 'bezier' : 'linear', rightHandle: handles?.rightHandle ?? null },
    },
    { keyframeId: rightKey.id, patch: { leftHandle: handles?.leftHandle ?? null } },
  ];
}

/**
 * Each component of a colour gets handles of its own height, and one that stands still stays still: with the shown
 * one's handles the colour would stray from the way between its two keys.
 */
export function buildCurveUpdates(
  { trackId, elementId, segments }: ReadyCurve,
  curve: CubicBezier,
): KeyframeCurveUpdate[] {
  return segments.flatMap(({ propertyPath, context: shown, allContexts, referenceSpanValue }) =>
    allContexts.flatMap(context =>
      buildCurveCommitPatches(context, curve, context === shown ? referenceSpanValue : 0).map(update => ({
        trackId,
        elementId,
        propertyPath,
        componentKey: context.componentKey,
        ...update,
      })),
    ),
  );
}

/** The element's animations as committing the curve would leave them. */
export function applyCurveToAnimations(state: ReadyCurve, curve: CubicBezier): ElementAnimations | undefined {
  return buildCurveUpdates(state, curve).reduce(
    (animations, update) => patchKeyframeCurve({ ...update, animations }),
    state.element.animations,
  );
}

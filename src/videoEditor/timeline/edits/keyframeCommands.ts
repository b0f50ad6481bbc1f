import { resolvePropertyBinding } from '../../animation/bindings';
import {
  moveKeyframe,
  patchKeyframeCurve,
  removeKeyframe,
  upsertKeyframe,
} from '../../animation/editKeyframes';
import { effectParamPath } from '../../animation/propertyPaths';
import { hasPropertyKeyframes } from '../../animation/readKeyframes';
import { sampleAnimatedProperty } from '../../animation/sample';
import { withoutUnseenKeyframes } from '../../animation/unseenKeyframes';
import { ElementCommand } from '../../core/commands/ElementCommand';
import type { ElementRef, TimelineElement } from '../../model/elements';
import type {
  ElementAnimations,
  Interpolation,
  KeyframeCurvePatch,
  KeyframeRef,
} from '../../model/keyframes';
import type { ParamValue } from '../../model/params';
import { clampMediaTime, elementLocalTime, type MediaTime, ZERO_TIME } from '../../model/time';

interface KeyframeValue {
  /** Counted from the element's start. */
  time: MediaTime;
  value: ParamValue;
  interpolation?: Interpolation;
  keyframeId?: string;
}

interface EffectParamRef extends ElementRef {
  effectId: string;
  paramKey: string;
}

export type PropertyKeyframeUpsert = ElementRef & KeyframeValue & { propertyPath: string };
export type EffectParamKeyframeUpsert = EffectParamRef & KeyframeValue;
export type EffectParamKeyframeRef = EffectParamRef & { keyframeId: string };
export type KeyframeCurveUpdate = KeyframeRef & { componentKey: string; patch: KeyframeCurvePatch };

export function withAnimations(
  element: TimelineElement,
  animations: ElementAnimations | undefined,
): TimelineElement {
  return animations === element.animations ? element : { ...element, animations };
}

export function clampToElement({ duration }: TimelineElement, time: MediaTime): MediaTime {
  return clampMediaTime({ time, min: ZERO_TIME, max: duration });
}

/** The element itself when it has no such property, or the property refuses the value. */
export function upsertElementKeyframe(
  given: TimelineElement,
  keyframe: KeyframeValue & { propertyPath: string },
): TimelineElement {
  const element = withoutUnseenKeyframes(given, keyframe.propertyPath);
  const binding = resolvePropertyBinding({ element, path: keyframe.propertyPath });
  if (!binding) return element;
  const { channelLayout, coerceValue } = binding;
  const time = clampToElement(element, keyframe.time);
  return withAnimations(
    element,
    upsertKeyframe({ ...keyframe, animations: element.animations, time, channelLayout, coerceValue }),
  );
}

/** A property's value at a time of the timeline; null when the element has no such property. */
export function propertyValueAt(
  element: TimelineElement,
  propertyPath: string,
  time: MediaTime,
): ParamValue | null {
  const binding = resolvePropertyBinding({ element, path: propertyPath });
  if (!binding) return null;
  return sampleAnimatedProperty({
    animations: element.animations,
    propertyPath,
    localTime: elementLocalTime({ element, time }),
    fallbackValue: binding.getBaseValue(),
  });
}

export class UpsertPropertyKeyframeCommand extends ElementCommand<PropertyKeyframeUpsert> {
  protected editElement(element: TimelineElement): TimelineElement {
    return upsertElementKeyframe(element, this.input);
  }
}

export class UpsertEffectParamKeyframeCommand extends ElementCommand<EffectParamKeyframeUpsert> {
  protected editElement(element: TimelineElement): TimelineElement {
    return upsertElementKeyframe(element, { ...this.input, propertyPath: effectParamPath(this.input) });
  }
}

/** With its last keyframe gone, the property stays at what it showed at the playhead. */
export class RemovePropertyKeyframeCommand extends ElementCommand<
  KeyframeRef & { valueAtPlayhead: ParamValue | null }
> {
  protected editElement(element: TimelineElement): TimelineElement {
    const { propertyPath, keyframeId, valueAtPlayhead: value } = this.input;
    const animations = removeKeyframe({ animations: element.animations, propertyPath, keyframeId });
    const next = withAnimations(element, animations);
    if (next === element || value === null || hasPropertyKeyframes({ animations, propertyPath })) return next;
    return resolvePropertyBinding({ element: next, path: propertyPath })?.setBaseValue({ value }) ?? next;
  }
}

export class RemoveEffectParamKeyframeCommand extends ElementCommand<EffectParamKeyframeRef> {
  protected editElement(element: TimelineElement): TimelineElement {
    const propertyPath = effectParamPath(this.input);
    return withAnimations(
      element,
      removeKeyframe({ animations: element.animations, propertyPath, keyframeId: this.input.keyframeId }),
    );
  }
}

export class MoveKeyframeCommand extends ElementCommand<KeyframeRef & { nextTime: MediaTime }> {
  protected editElement(element: TimelineElement): TimelineElement {
    const { propertyPath, keyframeId, nextTime } = this.input;
    if (!resolvePropertyBinding({ element, path: propertyPath })) return element;
    const time = clampToElement(element, nextTime);
    return withAnimations(
      element,
      moveKeyframe({ animations: element.animations, propertyPath, keyframeId, time }),
    );
  }
}

export class UpdateKeyframeCurveCommand extends ElementCommand<KeyframeCurveUpdate> {
  protected editElement(element: TimelineElement): TimelineElement {
    if (!resolvePropertyBinding({ element, path: this.input.propertyPath })) return element;
    return withAnimations(element, patchKeyframeCurve({ ...this.input, animations: element.animations }));
  }
}

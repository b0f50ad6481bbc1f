/*
 * Turns a property path of an element into an object that can check, read and write the value
 * behind it. resolvePropertyBinding tries the path as that of an effect param first, then looks
 * among the element's own params. Both ways end in buildParamBinding and differ in the params they
 * read from and in how changed params are put back. A binding holds the params it was built with,
 * so it has to be built anew once the element has changed.
 */
import { getEffectDefinition } from '../effects/effectRegistry';
import { findEffect, updateEffect } from '../effects/elementEffects';
import type { TimelineElement } from '../model/elements';
import type { Interpolation } from '../model/keyframes';
import type { ElementParams, ParamValue } from '../model/params';
import { coerceParamValue, type ParamDefinition, readParamValue } from '../params/definitions';
import { getElementParamDefinitions } from '../params/elementParams';
import { type ChannelLayout, paramChannelLayout } from './channelLayout';
import { VALUE_COMPONENT } from './channels';
import { parseEffectParamPath } from './propertyPaths';

/** Ties one property path of one element to its definition. */
export interface PropertyBinding {
  param: ParamDefinition;
  channelLayout: ChannelLayout;
  defaultInterpolation: Interpolation;
  /** The ranges by component, in the unit that the field shows. */
  numericRanges: Record<string, { min: number; max?: number; step: number }>;
  /**
   * Null refuses the value; setBaseValue then leaves the params as they were.
   */
  coerceValue(input: { value: unknown }): ParamValue | null;
  /** The value without keyframes. */
  getBaseValue(): ParamValue;
  setBaseValue(input: { value: unknown }): TimelineElement;
}

/** Null for a param that takes no keyframes. */
export function buildParamBinding({
  param,
  baseParams,
  setParams,
}: {
  param: ParamDefinition;
  baseParams: ElementParams;
  setParams: (params: ElementParams) => TimelineElement;
}): PropertyBinding | null {
  // Only an explicit false bars keyframes: a param that leaves the flag undefined still gets a
  // binding.
  if (param.keyframable === false) return null;
  const channelLayout = paramChannelLayout({ param });
  const coerceValue = ({ value }: { value: unknown }) => coerceParamValue({ param, value });
  return {
    param,
    channelLayout,
    defaultInterpolation: channelLayout.components[0]?.defaultInterpolation ?? 'linear',
    numericRanges:
      param.type === 'number'
        ? { [VALUE_COMPONENT]: { min: param.min, max: param.max, step: param.step } }
        : {},
    coerceValue,
    getBaseValue: () => readParamValue(param, baseParams),
    setBaseValue(input) {
      const value = coerceValue(input);
      // The spread starts from the params captured at build time. A second write through the same
      // binding therefore lacks the first one.
      return setParams(value === null ? baseParams : { ...baseParams, [param.key]: value });
    },
  };
}

export function getEffectParamBinding({
  element,
  effectId,
  paramKey,
}: {
  element: TimelineElement;
  effectId: string;
  paramKey: string;
}): PropertyBinding | null {
  const effect = findEffect(element, effectId);
  const param =
    effect && getEffectDefinition({ effectType: effect.type })?.params.find(({ key }) => key === paramKey);
  // Covers an unknown effect, an effect type without a definition and a key that the definition
  // doesn't list.
  if (!effect || !param) return null;
  return buildParamBinding({
    param,
    baseParams: effect.params,
    setParams: params => updateEffect(element, effectId, old => ({ ...old, params })),
  });
}

/** Null when the element takes no keyframes under that path. */
export function resolvePropertyBinding({
  element,
  path,
}: {
  element: TimelineElement;
  path: string;
}): PropertyBinding | null {
  const effectParam = parseEffectParamPath(path);
  // A path of the effect form ends here even when it finds nothing; it isn't tried as a param of
  // the element.
  if (effectParam) return getEffectParamBinding({ element, ...effectParam });
  const param = getElementParamDefinitions(element).find(({ key }) => key === path);
  return param
    ? buildParamBinding({ param, baseParams: element.params, setParams: params => ({ ...element, params }) })
    : null;
}

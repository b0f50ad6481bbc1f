/*
 * Works out what an element's or an effect's params are at a moment. Stored params serve as base
 * values, and `sampleParams` replaces each with what its keyframes give at that time.
 * `resolveEffectParams` first fills in defaults, then runs the same sampling with paths that
 * belong to one effect.
 */
import { getEffectDefinition } from '../effects/effectRegistry';
import type { ElementAnimations } from '../model/keyframes';
import type { ElementParams } from '../model/params';
import type { MediaTime } from '../model/time';
import { withParamDefaults } from '../params/definitions';
import { effectParamPath, paramPropertyPath } from './propertyPaths';
import { sampleAnimatedProperty } from './sample';

interface ParamsAtTime {
  params: ElementParams;
  animations: ElementAnimations | undefined;
  localTime: MediaTime;
}

/** Each of the params as its keyframes have it at a time. */
export function sampleParams({
  params,
  animations,
  localTime,
  pathOf = paramPropertyPath,
}: ParamsAtTime & { pathOf?: (param: { paramKey: string }) => string }): ElementParams {
  // The same object comes back here, not a copy, so callers must not write to the result.
  if (!animations) return params;
  return Object.fromEntries(
    Object.entries(params).map(([paramKey, fallbackValue]) => [
      paramKey,
      sampleAnimatedProperty({ animations, propertyPath: pathOf({ paramKey }), localTime, fallbackValue }),
    ]),
  );
}

/** With `effectType`, params that aren't stored take part with their defaults. */
export function resolveEffectParams({
  effectId,
  effectType,
  params,
  animations,
  localTime,
}: ParamsAtTime & { effectId: string; effectType?: string }): ElementParams {
  // Without a type, or with one that the registry doesn't know, the list is empty and no defaults
  // are added.
  const definitions = (effectType && getEffectDefinition({ effectType })?.params) || [];
  return sampleParams({
    params: withParamDefaults(definitions, params),
    animations,
    localTime,
    // The path carries the effect's id as well, so two effects with the same param key are looked
    // up apart.
    pathOf: ({ paramKey }) => effectParamPath({ effectId, paramKey }),
  });
}

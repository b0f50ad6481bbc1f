/*
 * Works out how an element looks at one moment, without drawing anything. A time inside the
 * element's span becomes a local time, at which placement, opacity, colour and effects are
 * sampled. For a picture the fitted and scaled size is found first, because the effects are built
 * for the size at which the element is drawn. The results are plain values that a later drawing
 * step can use.
 */
import { resolveEffectParams, sampleParams } from '../../animation/resolveParams';
import { getEffectDefinition } from '../../effects/effectRegistry';
import type { EffectPass } from '../../effects/records';
import type { CanvasSize } from '../../model/project';
import type { MediaTime } from '../../model/time';
import { colorAdjustmentFilter, joinCssFilters, NEUTRAL_COLOR_PARAMS } from '../../params/colorAdjustment';
import { resolveAnimatedOpacity, resolveAnimatedTransform } from '../elementLook';
import type { LoadedPicture } from '../imageSource';
import type { LookParams, ResolvedEffects, ResolvedPicture, ResolvedVisual, TimeSpan } from './nodes';
import type { Pictures } from './pictures';

export interface RenderContext {
  /** The size of the output. */
  renderer: CanvasSize;
  time: MediaTime;
  pictures: Pictures;
}

/**
 * The end is exclusive: with timeOffset 10 and duration 5, time 10 is shown and 15 isn't. So of
 * two elements that meet at 15, only the later one shows there.
 */
export function isShown({ timeOffset, duration }: TimeSpan, time: MediaTime): boolean {
  return time >= timeOffset && time < timeOffset + duration;
}

export function resolvePlacement({ transform, opacity, animations }: LookParams, localTime: MediaTime) {
  return {
    transform: resolveAnimatedTransform({ baseTransform: transform, animations, localTime }),
    opacity: resolveAnimatedOpacity({ baseOpacity: opacity, animations, localTime }),
  };
}

/** For an element that is drawn at that size. */
export function resolveClipEffects(
  { effects, animations }: LookParams,
  localTime: MediaTime,
  { width, height }: CanvasSize,
): ResolvedEffects {
  const filters: (string | null)[] = [];
  const groups: EffectPass[][] = [];
  for (const { id, type, params, enabled } of effects) {
    // A disabled effect skips the lookup, and one without a definition is passed over, so neither
    // adds a filter or a pass.
    const definition = enabled && getEffectDefinition({ effectType: type });
    if (!definition) continue;
    const effectParams = resolveEffectParams({
      effectId: id,
      effectType: type,
      params,
      animations,
      localTime,
    });
    const context = { definition, effectParams, width, height, localTime };
    if (definition.renderer.kind === 'filter') filters.push(definition.renderer.buildFilter(context));
    if (definition.renderer.kind === 'passes') groups.push(definition.renderer.buildPasses(context));
  }
  // Passes stay grouped by effect, in the order of the effects. Empty groups are dropped, so an
  // effect that builds no passes leaves no trace here.
  return { effectPasses: groups.filter(passes => passes.length > 0), effectFilter: joinCssFilters(filters) };
}

type VisualAt = { look: LookParams; localTime: MediaTime; renderer: CanvasSize };

export function resolveVisual({
  look,
  localTime,
  renderer,
  source,
}: VisualAt & { source: CanvasSize }): ResolvedVisual {
  const { transform, opacity } = resolvePlacement(look, localTime);
  // The smaller ratio keeps the whole source inside the output: a 1000x1000 source in 1920x1080
  // gives min(1.92, 1.08) = 1.08, so 1080x1080 before scaling.
  const fit = Math.min(renderer.width / source.width, renderer.height / source.height);
  // A negative scale mirrors the element, so the sign is dropped: 1080 at scaleX -0.5 is 540 wide.
  const size = {
    width: Math.round(Math.abs(source.width * fit * transform.scaleX)),
    height: Math.round(Math.abs(source.height * fit * transform.scaleY)),
  };
  // The element's own values come last and win; the neutral ones fill in whatever it doesn't set.
  const params = sampleParams({
    params: { ...NEUTRAL_COLOR_PARAMS, ...look.params },
    animations: look.animations,
    localTime,
  });
  return {
    localTime,
    transform,
    opacity,
    colorFilter: colorAdjustmentFilter({ params }),
    ...resolveClipEffects(look, localTime, size),
  };
}

export function resolvePicture({
  picture,
  ...at
}: VisualAt & { picture: LoadedPicture | null }): ResolvedPicture | null {
  return picture && { ...resolveVisual({ ...at, source: picture }), picture };
}

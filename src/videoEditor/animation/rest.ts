import type { TimelineElement } from '../model/elements';
import type { ParamValue } from '../model/params';
import { parseEffectParamPath } from './propertyPaths';
import { sampleAnimatedProperty, samplePropertyData } from './sample';

const SAMPLES = 101;
/** The fewest samples that make a rest. A value that changes all the time has few that are nearly alike. */
const MIN_REST = SAMPLES / 10;

/**
 * The value that an animated property holds longest: that of a clip with fades is the one between them.
 * Undefined for a property that never rests.
 */
export function valueAtRest({
  animations,
  duration,
  propertyPath,
  fallbackValue,
}: Pick<TimelineElement, 'animations' | 'duration'> & {
  propertyPath: string;
  fallbackValue: ParamValue;
}): ParamValue | undefined {
  const values = Array.from({ length: SAMPLES }, (_, index) =>
    sampleAnimatedProperty({
      animations,
      propertyPath,
      localTime: (duration * index) / (SAMPLES - 1),
      fallbackValue,
    }),
  );
  const numbers = values.filter(value => typeof value === 'number');
  const tolerance = (Math.max(...numbers) - Math.min(...numbers)) / 50;
  const isNear = (a: ParamValue, b: ParamValue) =>
    typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) <= tolerance : a === b;
  const lengths = values.map(value => values.filter(other => isNear(value, other)).length);
  const longest = Math.max(...lengths);
  const held = values.filter((_, index) => lengths[index] === longest);
  return longest < MIN_REST ? undefined : held[held.length >> 1];
}

/** The element as it is for most of its length, without keyframes. Properties that never rest are taken half-way. */
export function elementAtRest<Element extends TimelineElement>(element: Element): Element {
  const { animations = {}, duration, params } = element;
  const atRest = { ...params };
  for (const [propertyPath, data] of Object.entries(animations)) {
    const half = samplePropertyData({ data, time: duration / 2 });
    if (parseEffectParamPath(propertyPath) || half === null) continue;
    const fallbackValue = params[propertyPath] ?? half;
    atRest[propertyPath] = valueAtRest({ animations, duration, propertyPath, fallbackValue }) ?? half;
  }
  return { ...element, params: atRest, animations: undefined };
}

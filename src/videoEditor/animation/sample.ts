/*
 * Reads the value of animated properties at a given time. A property is either one value channel,
 * scalar or discrete, or a set of colour component channels, and `sampleAnimatedProperty` picks
 * the way by what it finds and by the kind of the fallback. Scalar channels go through segments
 * between keys or extrapolation outside them; discrete ones hold the latest key. Keys are
 * normalised before each search, since the searches depend on their order.
 */
import type {
  AnimationChannel,
  DiscreteChannel,
  Extrapolation,
  Keyframe,
  PropertyData,
  ScalarChannel,
} from '../model/keyframes';
import { lerp } from '../model/numbers';
import type { ParamValue } from '../model/params';
import type { MediaTime } from '../model/time';
import { controlPoints, cubicAt, progressAtTime, type Segment } from './bezier';
import {
  type ComponentChannels,
  componentChannels,
  isDiscreteChannel,
  isScalarChannel,
  normalizeDiscreteChannel,
  normalizeScalarChannel,
  type PropertyAddress,
  propertyChannels,
  VALUE_COMPONENT,
} from './channels';
import {
  COLOR_COMPONENT_KEYS,
  type ColorComponents,
  formatColorComponents,
  parseColorComponents,
} from './colorComponents';

/**
 * The fraction isn't limited to 0–1, which `extrapolate` needs. The two keys must differ in time,
 * or this divides by zero.
 */
function alongLine({ leftKey, rightKey }: Segment, time: MediaTime): number {
  return lerp(leftKey.value, rightKey.value, (time - leftKey.time) / (rightKey.time - leftKey.time));
}

/**
 * Called only with a time strictly between the two keys. A step holds the left value right up to
 * the next key.
 */
function sampleSegment(segment: Segment, time: MediaTime): number {
  if (segment.leftKey.segmentToNext === 'step') return segment.leftKey.value;
  if (segment.leftKey.segmentToNext === 'linear') return alongLine(segment, time);
  // Time and value are separate cubics over one progress: first find the progress at which the
  // time curve reaches `time`, then read the value curve there.
  const { times, values } = controlPoints(segment);
  return cubicAt(values, progressAtTime(times, time));
}

function extrapolate(
  mode: Extrapolation | undefined,
  edge: Keyframe,
  neighbour: Keyframe | undefined,
  time: MediaTime,
): number {
  // The edge value is held unless the mode is linear and a second key at another time gives a
  // slope. The neighbour may lie on either side. With keys 10 at time 0 and 20 at time 10, time 15
  // has edge 20 and neighbour 10, so the fraction is 5 / -10 = -0.5 and the value 25.
  if (mode !== 'linear' || !neighbour || neighbour.time === edge.time) return edge.value;
  return alongLine({ leftKey: edge, rightKey: neighbour }, time);
}

export function sampleScalarChannel({
  channel,
  time,
  fallbackValue,
}: {
  channel: ScalarChannel | undefined;
  time: MediaTime;
  fallbackValue: number;
}): number {
  if (!channel) return fallbackValue;
  const { keys, extrapolation } = normalizeScalarChannel({ channel });
  // The first key at or after the time. When there is none the index is -1, `keys[-1]` is
  // undefined, and the time is past the last key or the channel is empty.
  const index = keys.findIndex(key => key.time >= time);
  const rightKey = keys[index];
  if (!rightKey) {
    const last = keys.at(-1);
    return last ? extrapolate(extrapolation?.after, last, keys.at(-2), time) : fallbackValue;
  }
  // An exact hit is answered here, so a step changes exactly on its key and the segment below
  // never has its end as the time.
  if (rightKey.time === time) return rightKey.value;
  // At index 0 there is no left key: the time is before the first one.
  const leftKey = keys[index - 1];
  return leftKey
    ? sampleSegment({ leftKey, rightKey }, time)
    : extrapolate(extrapolation?.before, rightKey, keys[1], time);
}

/** Holds its first value before its first key, as a scalar channel does. */
export function sampleDiscreteChannel(
  channel: DiscreteChannel,
  time: MediaTime,
): string | boolean | undefined {
  const { keys } = normalizeDiscreteChannel({ channel });
  return (keys.findLast(key => key.time <= time) ?? keys[0])?.value;
}

export function sampleChannel<Fallback>({
  channel,
  time,
  fallbackValue,
}: {
  channel: AnimationChannel | undefined;
  time: MediaTime;
  fallbackValue: Fallback;
}): ParamValue | Fallback {
  if (isScalarChannel(channel)) return sampleScalarChannel({ channel, time, fallbackValue: 0 });
  // `??` rather than `||`, so a sampled `false` isn't replaced by the fallback.
  return (channel && sampleDiscreteChannel(channel, time)) ?? fallbackValue;
}

/** Null when a component has neither a channel nor a base value. */
function sampleColor(channels: ComponentChannels, time: MediaTime, base?: ColorComponents): string | null {
  // Components may be animated one by one: with keys on `r` alone, the other three come from the
  // base colour.
  const [r, g, b, a] = COLOR_COMPONENT_KEYS.map(key => {
    const channel = channels[key];
    return isScalarChannel(channel) ? sampleScalarChannel({ channel, time, fallbackValue: 0 }) : base?.[key];
  });
  // Compared with undefined because 0 is a valid component.
  if (r === undefined || g === undefined || b === undefined || a === undefined) return null;
  return formatColorComponents({ components: { r, g, b, a } });
}

/** The value that a property's keys alone give it. */
export function samplePropertyData({
  data,
  time,
}: {
  data: PropertyData | undefined;
  time: MediaTime;
}): ParamValue | null {
  // No base colour is passed on here, so a colour is given only when all four components have
  // channels.
  const channels = componentChannels(data);
  const channel = channels[VALUE_COMPONENT];
  return channel ? sampleChannel({ channel, time, fallbackValue: null }) : sampleColor(channels, time);
}

type SampleRequest<Value> = PropertyAddress & { localTime: MediaTime; fallbackValue: Value };

/** The fallback is the property's base value, and tells its kind: keys of another kind don't count. */
export function sampleAnimatedProperty(request: SampleRequest<number>): number;
export function sampleAnimatedProperty(request: SampleRequest<string>): string;
export function sampleAnimatedProperty(request: SampleRequest<boolean>): boolean;
export function sampleAnimatedProperty(request: SampleRequest<ParamValue>): ParamValue;
export function sampleAnimatedProperty({
  animations,
  propertyPath,
  localTime: time,
  fallbackValue,
}: SampleRequest<ParamValue>): ParamValue {
  if (!animations?.[propertyPath]) return fallbackValue;
  const channels = propertyChannels({ animations, propertyPath });
  const channel = channels[VALUE_COMPONENT];
  // A value channel wins over component channels. The check of its kind keeps the promise of the
  // overloads: a number never comes back for a text.
  if (channel) {
    const isSameKind =
      typeof fallbackValue === 'number' ? isScalarChannel(channel) : isDiscreteChannel(channel);
    return isSameKind ? sampleChannel({ channel, time, fallbackValue }) : fallbackValue;
  }
  if (typeof fallbackValue !== 'string' || !COLOR_COMPONENT_KEYS.some(key => key in channels))
    return fallbackValue;
  // A text that doesn't parse as a colour has no components to fill in, and is returned as it is.
  const base = parseColorComponents(fallbackValue);
  return (base && sampleColor(channels, time, base)) ?? fallbackValue;
}

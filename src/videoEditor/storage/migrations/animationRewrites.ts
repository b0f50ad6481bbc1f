/*
 * Carries an element's animations through four successive shapes. The x and y position channels
 * are joined into one of vectors, then each property gets a binding with a channel per component,
 * then the position binding is divided into positionX and positionY, and last the bindings are
 * dissolved so that channels lie directly under their paths. The first rewrite takes a whole
 * element, the others its animations record, and each relies on the shape that the one before
 * leaves. The given records are not changed.
 */
import { isRecord } from '@/common/isRecord';
import { COLOR_COMPONENT_KEYS, parseColorComponents } from '../../animation/colorComponents';
import { generateUUID } from '../../model/ids';
import { asNumber, asRecord, type Plain, recordsIn } from './records';
import type { Rewrite } from './walk';

type LegacyKeyframe = Plain & { time: number };

/**
 * Keyframes without a numeric time are dropped. The rest are put in order of time, which the
 * search for neighbours relies on; filter has made a new array, so the stored one keeps its order.
 */
function keyframesOf(channel: unknown): LegacyKeyframe[] {
  return recordsIn(asRecord(channel).keyframes)
    .filter((keyframe): keyframe is LegacyKeyframe => asNumber(keyframe.time) !== undefined)
    .sort((a, b) => a.time - b.time);
}

function interpolateLegacyChannel(keyframes: LegacyKeyframe[], time: number, fallback: number): number {
  // A keyframe exactly at the time counts as the one before, so the span divided by below is above
  // zero.
  const before = keyframes.findLast(keyframe => keyframe.time <= time);
  const after = keyframes.find(keyframe => keyframe.time > time);
  // A neighbour that is missing or has no numeric value takes the fallback. Outside the range of
  // the keyframes the nearest one holds.
  const [from = fallback, to = fallback] = [asNumber(before?.value), asNumber(after?.value)];
  if (!before) return to;
  if (!after || before.interpolation === 'hold') return from;
  // With 10 at time 0 and 20 at time 2, time 1 gives 10 + 10 * 1 / 2 = 15.
  return from + ((to - from) * (time - before.time)) / (after.time - before.time);
}

/** An element's two position channels become one of vectors, with a keyframe wherever either had one. */
export const joinPositionChannels: Rewrite = element => {
  const animations = asRecord(element.animations);
  const {
    'transform.position.x': xChannel,
    'transform.position.y': yChannel,
    ...channels
  } = asRecord(animations.channels);
  if (!xChannel && !yChannel) return element;
  const base = asRecord(asRecord(element.transform).position);
  const [xs, ys] = [keyframesOf(xChannel), keyframesOf(yChannel)];
  const times = [...new Set([...xs, ...ys].map(({ time }) => time))].sort((a, b) => a - b);
  const keyframes = times.map(time => {
    // An axis with a keyframe within 0.001 of this time gives its stored value, the other is
    // interpolated. With x 8 at time 1, and y 10 at 0 and 20 at 2, the result is (8, 10), (8, 15)
    // and (8, 20).
    const [x, y] = [xs, ys].map(axis => axis.find(keyframe => Math.abs(keyframe.time - time) <= 0.001));
    return {
      id: x?.id ?? y?.id ?? generateUUID(),
      time,
      value: {
        x: asNumber(x?.value) ?? interpolateLegacyChannel(xs, time, asNumber(base.x) ?? 0),
        y: asNumber(y?.value) ?? interpolateLegacyChannel(ys, time, asNumber(base.y) ?? 0),
      },
      interpolation: x?.interpolation ?? y?.interpolation ?? 'linear',
    };
  });
  const position = { valueKind: 'vector', keyframes };
  return {
    ...element,
    animations: { ...animations, channels: { ...channels, 'transform.position': position } },
  };
};

/**
 * The binding's fields are copied into each property's binding, and split has to answer a record
 * that holds every one of the component keys.
 */
interface PropertyKind {
  binding: Plain;
  componentKeys: readonly string[];
  /** Null for a value that isn't of this kind. */
  split(value: unknown): Plain | null;
}

const isNumber = (value: unknown) => asNumber(value) !== undefined;

/**
 * The order matters to kindOf, which takes the first kind that accepts a value: a colour is a
 * string, so discrete would claim it if it stood before color.
 */
const kinds = {
  number: {
    binding: { kind: 'number' },
    componentKeys: ['value'],
    split: value => (isNumber(value) ? { value } : null),
  },
  vector: {
    binding: { kind: 'vector2' },
    componentKeys: ['x', 'y'],
    split: value => (isRecord(value) && isNumber(value.x) && isNumber(value.y) ? value : null),
  },
  color: {
    binding: { kind: 'color', colorSpace: 'srgb-linear' },
    componentKeys: COLOR_COMPONENT_KEYS,
    split: color => (typeof color === 'string' ? parseColorComponents(color) : null),
  },
  discrete: {
    binding: { kind: 'discrete' },
    componentKeys: ['value'],
    split: value => (typeof value === 'string' || typeof value === 'boolean' ? { value } : null),
  },
} satisfies Record<string, PropertyKind>;

/** The kind that the channel names, else the first that one of its values is of. */
function kindOf(channel: unknown): PropertyKind | undefined {
  const named = Object.entries(kinds).find(([name]) => name === asRecord(channel).valueKind);
  return (
    named?.[1] ??
    Object.values(kinds).find(kind => keyframesOf(channel).some(({ value }) => kind.split(value)))
  );
}

function bindingOf(path: string, { binding, componentKeys }: PropertyKind): Plain {
  return { path, ...binding, components: componentKeys.map(key => ({ key, channelId: `${path}:${key}` })) };
}

/** Each property gets a binding, and one channel for each component of its values. */
export const bindChannels: Rewrite = animations => {
  const bindings: Plain = {};
  const channels: Plain = {};
  for (const [path, channel] of Object.entries(asRecord(animations.channels))) {
    const kind = kindOf(channel);
    // Values that aren't of the chosen kind are dropped one by one: beside '#ff0000', 'no colour'
    // goes and the channel stays. A channel left without keyframes gets no binding either.
    const keyframes = keyframesOf(channel).filter(({ value }) => kind?.split(value));
    if (!kind || keyframes.length === 0) continue;
    const isScalar = kind !== kinds.discrete;
    bindings[path] = bindingOf(path, kind);
    for (const key of kind.componentKeys) {
      // The keys of all components keep the id and time of the keyframe they came from. A hold
      // becomes a step, any other interpolation is linear, and discrete keys carry neither.
      const keys = keyframes.map(({ id, time, value, interpolation }) => ({
        id,
        time,
        value: kind.split(value)?.[key],
        ...(isScalar && { segmentToNext: interpolation === 'hold' ? 'step' : 'linear' }),
      }));
      channels[`${path}:${key}`] = { kind: isScalar ? 'scalar' : 'discrete', keys };
    }
  }
  // Only these two fields make up the result; others of the given record aren't carried over.
  return { bindings, channels };
};

/**
 * Renames 'transform.position:x' to 'transform.positionX:value', the channel id that bindingOf
 * gives to a number. Both bindings are written even when one of the channels is missing.
 */
export const splitPositionBinding: Rewrite = animations => {
  const { 'transform.position': position, ...bindings } = asRecord(animations.bindings);
  if (asRecord(position).kind !== 'vector2' || !isRecord(animations.channels)) return animations;
  const { 'transform.position:x': x, 'transform.position:y': y, ...channels } = animations.channels;
  for (const [path, channel] of Object.entries({ 'transform.positionX': x, 'transform.positionY': y })) {
    bindings[path] = bindingOf(path, kinds.number);
    if (isRecord(channel)) channels[`${path}:value`] = channel;
  }
  return { ...animations, bindings, channels };
};

/** The bindings and the channels' ids go: they would be taken for the paths of properties. */
export const keyChannelsByPath: Rewrite = animations => {
  const { bindings, channels, ...byPath } = animations;
  if (!isRecord(bindings) || !isRecord(channels)) return animations;
  for (const { path, components } of recordsIn(Object.values(bindings))) {
    const found: Plain = {};
    for (const { key, channelId } of recordsIn(components)) {
      const channel = channels[String(channelId)];
      if (typeof key !== 'string' || !isRecord(channel)) continue;
      const { kind: _kind, ...converted } = channel;
      found[key] = converted;
    }
    // A lone 'value' component is stored bare, others stay under their keys: a number gives { keys
    // }, a colour gives { r, g, b, a }. A property whose channels can't be found is left out.
    const keys = Object.keys(found);
    if (typeof path === 'string' && keys.length > 0)
      byPath[path] = keys.length === 1 && found.value ? found.value : found;
  }
  return byPath;
};

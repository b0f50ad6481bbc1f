import { isRecord } from '@/common/isRecord';
import type {
  AnimationChannel,
  DiscreteChannel,
  ElementAnimations,
  Keyframe,
  KeyframeHandle,
  PropertyData,
  ScalarChannel,
} from '../model/keyframes';
import { clamp } from '../model/numbers';
import { type MediaTime, toMediaTime } from '../model/time';

/** The component key of a property that has only one. */
export const VALUE_COMPONENT = 'value';

/** Names one property of an element's animations. */
export interface PropertyAddress {
  animations: ElementAnimations | undefined;
  propertyPath: string;
}

function isChannel(data: unknown): data is AnimationChannel {
  return isRecord(data) && Array.isArray(data.keys);
}

/** A channel without keys is of neither kind. */
export function isScalarChannel(channel: AnimationChannel | undefined): channel is ScalarChannel {
  return typeof channel?.keys[0]?.value === 'number';
}

export function isDiscreteChannel(channel: AnimationChannel | undefined): channel is DiscreteChannel {
  return ['string', 'boolean'].includes(typeof channel?.keys[0]?.value);
}

export type ComponentChannels = Record<string, AnimationChannel>;

/** A property's channels that have keys, by component. Whatever else is stored under a path counts as none. */
export function componentChannels(data: PropertyData | undefined): ComponentChannels {
  const entries = isChannel(data)
    ? [[VALUE_COMPONENT, data] as const]
    : Object.entries(isRecord(data) ? data : {});
  return Object.fromEntries(
    entries.filter(([, channel]) => isChannel(channel) && channel.keys.length > 0),
  ) as ComponentChannels;
}

export function propertyChannels({ animations, propertyPath }: PropertyAddress): ComponentChannels {
  return componentChannels(animations?.[propertyPath]);
}

// Emptied channels and properties aren't kept, and an element without keyframes has no animations at all.

export function withoutProperties(
  animations: ElementAnimations | undefined,
  isDropped: (path: string) => boolean,
): ElementAnimations | undefined {
  const kept = Object.entries(animations ?? {}).filter(([path]) => !isDropped(path));
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

export function withPropertyChannels(
  { animations, propertyPath }: PropertyAddress,
  channels: Partial<ComponentChannels>,
): ElementAnimations | undefined {
  const kept = componentChannels(channels as ComponentChannels);
  const count = Object.keys(kept).length;
  if (count === 0) return withoutProperties(animations, path => path === propertyPath);
  return { ...animations, [propertyPath]: (count === 1 && kept[VALUE_COMPONENT]) || kept };
}

export function mapChannels<Result>(
  channels: ComponentChannels,
  map: (channel: AnimationChannel) => Result,
): Record<string, Result> {
  return Object.fromEntries(Object.entries(channels).map(([key, channel]) => [key, map(channel)]));
}

export type AnyKey = AnimationChannel['keys'][number];

/** The channel with other keys of its own kind, in order. */
export function mapKeys<Channel extends AnimationChannel>(
  channel: Channel,
  map: (keys: AnyKey[]) => AnyKey[],
): Channel {
  const next = { ...channel, keys: map(channel.keys) } as AnimationChannel;
  return (
    isScalarChannel(next)
      ? normalizeScalarChannel({ channel: next })
      : normalizeDiscreteChannel({ channel: next })
  ) as Channel;
}

/** Keys at the same time keep their order. */
const byTime = (a: { time: MediaTime }, b: { time: MediaTime }) => a.time - b.time;

export function normalizeDiscreteChannel({ channel }: { channel: DiscreteChannel }): DiscreteChannel {
  return { ...channel, keys: channel.keys.toSorted(byTime) };
}

function limitHandle({ dt, dv }: KeyframeHandle, min: MediaTime, max: MediaTime): KeyframeHandle {
  return { dt: toMediaTime({ time: clamp(dt, min, max) }), dv };
}

/** Sorted, and with handles that stay within their segments, so that time never runs backwards along a curve. */
export function normalizeScalarChannel({ channel }: { channel: ScalarChannel }): ScalarChannel {
  const keys = channel.keys.toSorted(byTime).map(({ leftHandle, rightHandle, ...rest }, index, sorted) => {
    const key: Keyframe = { ...rest, segmentToNext: rest.segmentToNext ?? 'linear' };
    const [previous, next] = [sorted[index - 1], sorted[index + 1]];
    if (leftHandle && previous) key.leftHandle = limitHandle(leftHandle, previous.time - key.time, 0);
    if (rightHandle && next) key.rightHandle = limitHandle(rightHandle, 0, next.time - key.time);
    return key;
  });
  return { ...channel, keys };
}

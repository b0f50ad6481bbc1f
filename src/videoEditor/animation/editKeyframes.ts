/*
 * Adds, removes, moves, reshapes and copies keyframes, and answers new animations instead of
 * changing the given ones. A keyframe of a property with several components is one key in each
 * channel, tied together by a shared id, so edits of a whole keyframe run over all channels of the
 * property. Each edit reads the channels through propertyChannels, changes them and stores them
 * through withPropertyChannels, which drops what has become empty. Scalar channels are normalized
 * on the way, which keeps keys in order and handles within their segments.
 */
import { generateUUID } from '../model/ids';
import type {
  AnimationChannel,
  DiscreteChannel,
  ElementAnimations,
  Interpolation,
  Keyframe,
  KeyframeCurvePatch,
  ScalarChannel,
} from '../model/keyframes';
import type { ParamValue } from '../model/params';
import type { MediaTime } from '../model/time';
import { type ChannelLayout, splitIntoComponents } from './channelLayout';
import {
  type AnyKey,
  isDiscreteChannel,
  isScalarChannel,
  mapChannels,
  mapKeys,
  normalizeDiscreteChannel,
  normalizeScalarChannel,
  type PropertyAddress,
  propertyChannels,
  withPropertyChannels,
} from './channels';
import {
  findKeyframeContext,
  findPropertyKeyframeAtTime,
  getPropertyKeyframeTime,
  type KeyframeAddress,
} from './readKeyframes';

// Each edit answers the animations that it was given when there is nothing to do.

type Animations = ElementAnimations | undefined;

interface KeyTarget {
  time: MediaTime;
  keyframeId?: string;
}

/** Rewrites the key with the id, else the one at the time, else adds one. */
function upsertKey<Key extends AnyKey>(
  keys: Key[],
  { time, keyframeId }: KeyTarget,
  write: (id: string, old?: Key) => Key,
): Key[] {
  // The id wins over the time. With key a at 0 and b at 100, a target of id a and time 100 moves a
  // and leaves b alone, so both then stand at 100. A key found by its time keeps its own id,
  // whatever id was asked for.
  const old = keys.find(key => key.id === keyframeId) ?? keys.find(key => key.time === time);
  return old
    ? keys.map(key => (key === old ? write(old.id, old) : key))
    : [...keys, write(keyframeId ?? generateUUID())];
}

export function upsertScalarKey({
  channel = { keys: [] },
  time,
  value,
  interpolation,
  defaultInterpolation,
  keyframeId,
}: KeyTarget & {
  channel?: ScalarChannel;
  value: number;
  interpolation?: Interpolation;
  defaultInterpolation: Interpolation;
}): ScalarChannel {
  // Spreading the old key keeps its handles and tangent mode. Normalizing first gives each old key
  // a segmentToNext, so the default interpolation reaches new keys only.
  const keys = upsertKey(normalizeScalarChannel({ channel }).keys, { time, keyframeId }, (id, old) => ({
    ...old,
    id,
    time,
    value,
    segmentToNext: interpolation ?? old?.segmentToNext ?? defaultInterpolation,
  }));
  // Needed again because a new key was appended at the end and may cut a segment in two: with keys
  // at 0 and 100, a right handle of dt 60 on the first is limited to 40 once a key stands at 40.
  return normalizeScalarChannel({ channel: { ...channel, keys } });
}

export function upsertDiscreteKey({
  channel = { keys: [] },
  time,
  value,
  keyframeId,
}: KeyTarget & { channel?: DiscreteChannel; value: string | boolean }): DiscreteChannel {
  const keys = upsertKey(channel.keys, { time, keyframeId }, id => ({ id, time, value }));
  return normalizeDiscreteChannel({ channel: { keys } });
}

interface KeyframeUpsert extends PropertyAddress, KeyTarget {
  value: unknown;
  interpolation?: Interpolation;
  channelLayout: ChannelLayout;
  coerceValue(input: { value: unknown }): ParamValue | null;
}

export function upsertKeyframe({
  animations,
  propertyPath,
  time,
  value,
  interpolation,
  keyframeId,
  channelLayout,
  coerceValue,
}: KeyframeUpsert): Animations {
  const coerced = coerceValue({ value });
  const values = coerced === null ? null : splitIntoComponents(channelLayout, coerced);
  // Null either because the param refused the value or because the colour couldn't be read.
  if (!values) return animations;

  const property = { animations, propertyPath };
  // Fixed once, so that all components share it.
  const target = {
    time,
    keyframeId: keyframeId ?? findPropertyKeyframeAtTime({ ...property, time })?.id ?? generateUUID(),
  };
  // A fresh record on each call, so assigning to it below doesn't touch the stored animations.
  const channels = propertyChannels(property);
  for (const { key, valueKind, defaultInterpolation } of channelLayout.components) {
    const [channel, value] = [channels[key], values[key]];
    if (valueKind === 'discrete' && value !== undefined && typeof value !== 'number') {
      // A stored channel of the other kind isn't passed on: the new key starts a channel that
      // takes its place, as one channel can't mix numbers with discrete values.
      channels[key] = upsertDiscreteKey({
        ...target,
        value,
        channel: isDiscreteChannel(channel) ? channel : undefined,
      });
    } else if (valueKind !== 'discrete' && typeof value === 'number') {
      channels[key] = upsertScalarKey({
        ...target,
        value,
        interpolation,
        defaultInterpolation,
        channel: isScalarChannel(channel) ? channel : undefined,
      });
    }
  }
  return withPropertyChannels(property, channels);
}

function editChannelsOf(
  address: KeyframeAddress,
  edit: (channel: AnimationChannel) => AnimationChannel,
): Animations {
  // Without this check an unknown id would still rebuild the property and answer a new object,
  // which looks like a change to anyone comparing by identity.
  if (getPropertyKeyframeTime(address) === null) return address.animations;
  return withPropertyChannels(address, mapChannels(propertyChannels(address), edit));
}

export function removeKeyframe(address: KeyframeAddress): Animations {
  // A channel that loses its last key goes too, then its property; after the last property the
  // result is undefined.
  return editChannelsOf(address, channel =>
    mapKeys(channel, keys => keys.filter(key => key.id !== address.keyframeId)),
  );
}

export function setChannelKeyTime<Channel extends AnimationChannel>({
  channel,
  keyframeId,
  time,
}: {
  channel: Channel;
  keyframeId: string;
  time: MediaTime;
}): Channel {
  // The components of a property may hold different keys, so a channel without this one is left as
  // it is.
  if (!channel.keys.some(key => key.id === keyframeId)) return channel;
  // mapKeys sorts the keys anew and limits the handles to the new segments. With the previous key
  // at 0, moving a key from 100 to 50 cuts a left handle of dt -60 to -50, and moving it back
  // doesn't restore the length.
  return mapKeys(channel, keys => keys.map(key => (key.id === keyframeId ? { ...key, time } : key)));
}

/** A key that lands on another one stays a key of its own. */
export function moveKeyframe({ time, ...address }: KeyframeAddress & { time: MediaTime }): Animations {
  return editChannelsOf(address, channel =>
    setChannelKeyTime({ channel, keyframeId: address.keyframeId, time }),
  );
}

function patchKey(key: Keyframe, patch: KeyframeCurvePatch): Keyframe {
  // The defaults apply to undefined only. A handle left out of the patch thus stays, while null
  // passes through and removes it below.
  const {
    leftHandle = key.leftHandle,
    rightHandle = key.rightHandle,
    segmentToNext = key.segmentToNext,
    tangentMode,
  } = patch;
  return {
    ...key,
    ...(tangentMode && { tangentMode }),
    segmentToNext,
    leftHandle: leftHandle ?? undefined,
    rightHandle: rightHandle ?? undefined,
  };
}

export function patchKeyframeCurve({
  patch,
  ...address
}: KeyframeAddress & { componentKey: string; patch: KeyframeCurvePatch }): Animations {
  const context = findKeyframeContext(address);
  if (!context) return address.animations;
  // The index belongs to the sorted keys of the context's channel, not to the stored order, so the
  // two must be used together.
  const keys = context.channel.keys.with(context.keyframeIndex, patchKey(context.keyframe, patch));
  const channel = normalizeScalarChannel({ channel: { ...context.channel, keys } });
  // The other components pass through unchanged, which lets one of them have a curve of its own.
  return withPropertyChannels(address, { ...propertyChannels(address), [address.componentKey]: channel });
}

/** With fresh ids, the components of one keyframe still share theirs. */
export function copyAnimations({
  animations,
  shouldRegenerateKeyframeIds = false,
}: {
  animations: Animations;
  shouldRegenerateKeyframeIds?: boolean;
}): Animations {
  let copy: Animations;
  for (const propertyPath of Object.keys(animations ?? {})) {
    // The clone is what allows key.id to be overwritten below; otherwise the ids of the source
    // would change as well.
    const channels = structuredClone(propertyChannels({ animations, propertyPath }));
    // One map for each property: k1 in channels r and g gets the same new id, but k1 under another
    // property gets a different one.
    const freshIds = new Map<string, string>();
    for (const key of shouldRegenerateKeyframeIds
      ? Object.values(channels).flatMap((channel): AnyKey[] => channel.keys)
      : []) {
      const id = freshIds.get(key.id) ?? generateUUID();
      freshIds.set(key.id, id);
      key.id = id;
    }
    copy = withPropertyChannels({ animations: copy, propertyPath }, channels);
  }
  return copy;
}

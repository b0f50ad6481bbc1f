/*
 * Answers questions about stored keyframes without changing them: which there are, what value and
 * time they have, and which of them have curves. The channels of a property are first merged by
 * key id in distinctKeys, so that a colour key counts once and not four times. Lists and lookups
 * of whole keyframes build on that, and describeKey adds the sampled value. The curve functions at
 * the end work on a single component instead, and on a normalized copy of its channel.
 */
import { type FrameRate, frameDuration } from '../model/frames';
import type {
  ElementAnimations,
  Interpolation,
  Keyframe,
  KeyframeRef,
  ScalarChannel,
} from '../model/keyframes';
import type { ParamValue } from '../model/params';
import type { MediaTime } from '../model/time';
import { AUDIO_PARAM_DEFINITIONS, BLENDING_PARAM_DEFINITIONS } from '../params/elementParams';
import { TRANSFORM_PARAM_DEFINITIONS } from '../params/transformParams';
import {
  type AnyKey,
  isScalarChannel,
  mapChannels,
  normalizeScalarChannel,
  type PropertyAddress,
  propertyChannels,
} from './channels';
import { samplePropertyData } from './sample';

export interface KeyframeAddress extends PropertyAddress {
  keyframeId: string;
}

/** One keyframe of a property, however many components it has. */
export interface PropertyKeyframe {
  propertyPath: string;
  id: string;
  time: MediaTime;
  value: ParamValue;
  interpolation: Interpolation;
}

export interface KeyframeContext {
  channel: ScalarChannel;
  componentKey: string;
  keyframe: Keyframe;
  keyframeIndex: number;
  previousKey: Keyframe | null;
  nextKey: Keyframe | null;
}

export function keyframeRefKey({ trackId, elementId, propertyPath, keyframeId }: KeyframeRef): string {
  return `${trackId}|${elementId}|${propertyPath}|${keyframeId}`;
}

/** One key for each id, in the order of time. */
export function distinctKeys(property: PropertyAddress): AnyKey[] {
  // The first channel that has an id supplies the key, and with it the time and interpolation
  // reported for the whole keyframe. These are the stored key objects and not copies, so callers
  // must not write to them.
  const keys = new Map<string, AnyKey>();
  for (const channel of Object.values(propertyChannels(property))) {
    for (const key of channel.keys) if (!keys.has(key.id)) keys.set(key.id, key);
  }
  return [...keys.values()].sort((a, b) => a.time - b.time);
}

function describeKey(property: PropertyAddress, key: AnyKey): PropertyKeyframe {
  // Only the key's own values count: another keyframe may stand at the same time.
  const data = mapChannels(propertyChannels(property), channel => {
    const own = channel.keys.filter(({ id }) => id === key.id);
    // A component that lacks this key keeps all its keys, so that it can still be sampled at the
    // key's time.
    return own.length > 0 ? ({ keys: own } as typeof channel) : channel;
  });
  // Discrete keys carry no segmentToNext and are reported as "step".
  return {
    propertyPath: property.propertyPath,
    id: key.id,
    time: key.time,
    value: samplePropertyData({ data, time: key.time }) ?? key.value,
    interpolation: 'segmentToNext' in key ? key.segmentToNext : 'step',
  };
}

export function listPropertyKeyframes({
  animations,
}: {
  animations: ElementAnimations | undefined;
}): PropertyKeyframe[] {
  return listAnimatedPropertyRows({ animations }).flatMap(({ propertyPath }) => {
    const property = { animations, propertyPath };
    return distinctKeys(property).map(key => describeKey(property, key));
  });
}

/** Lists keyframes without those that a trim has left outside the element. */
export function listKeyframesWithin({
  animations,
  duration,
}: {
  animations?: ElementAnimations;
  duration: MediaTime;
}): PropertyKeyframe[] {
  // Both ends count as inside: for a duration of 100, keys at 0 and 100 are listed, those at -10
  // and 120 aren't. They're only left out of the list and stay in the animations.
  return listPropertyKeyframes({ animations }).filter(({ time }) => time >= 0 && time <= duration);
}

export function getPropertyKeyframe({ keyframeId, ...property }: KeyframeAddress): PropertyKeyframe | null {
  const key = distinctKeys(property).find(({ id }) => id === keyframeId);
  return key ? describeKey(property, key) : null;
}

export function findPropertyKeyframeAtTime({
  time,
  ...property
}: PropertyAddress & { time: MediaTime }): PropertyKeyframe | null {
  const key = distinctKeys(property).find(key => key.time === time);
  return key ? describeKey(property, key) : null;
}

/**
 * The time of the keyframe that belongs to this frame; else the time itself. The playhead stops on frames only, and a
 * change of speed leaves keyframes between them.
 */
export function snapToKeyframeTime({
  time,
  fps,
  ...property
}: PropertyAddress & { time: MediaTime; fps: FrameRate }): MediaTime {
  const distance = (key: AnyKey) => Math.abs(key.time - time);
  // distinctKeys answers a new array in the order of time, so sorting it in place is harmless, and
  // of two equally near keys the earlier wins.
  const [nearest] = distinctKeys(property).sort((a, b) => distance(a) - distance(b));
  // Half a frame either way still counts. With frames of 100 ticks and a time of 1000, a key at
  // 1040 answers 1040, but one at 1060 is too far and the answer stays 1000. The same goes for a
  // property without keys.
  return nearest && distance(nearest) <= frameDuration(fps) / 2 ? nearest.time : time;
}

/**
 * A keyframe may stand at 0, so compare the result with null instead of testing whether it's
 * truthy.
 */
export function getPropertyKeyframeTime({ keyframeId, ...property }: KeyframeAddress): MediaTime | null {
  return distinctKeys(property).find(({ id }) => id === keyframeId)?.time ?? null;
}

export function hasPropertyKeyframes(property: PropertyAddress): boolean {
  return Object.keys(propertyChannels(property)).length > 0;
}

/**
 * The order of these lists is the order of the rows.
 */
const commonPaths = [
  ...TRANSFORM_PARAM_DEFINITIONS,
  ...BLENDING_PARAM_DEFINITIONS,
  ...AUDIO_PARAM_DEFINITIONS,
].map(param => param.key);

function rowRank(path: string): number {
  // An unlisted path has to rank after the listed ones; the -1 of indexOf would put it first.
  return commonPaths.includes(path) ? commonPaths.indexOf(path) : commonPaths.length;
}

/** Transform, opacity and volume first; the others in the order in which they got their first keyframe. */
export function listAnimatedPropertyRows({
  animations,
}: {
  animations: ElementAnimations | undefined;
}): { propertyPath: string }[] {
  // The sort is stable, so paths of equal rank keep the order of the object's keys.
  // withPropertyChannels preserves that order: a known path stays in its place and a new one goes
  // to the end.
  return Object.keys(animations ?? {})
    .filter(propertyPath => hasPropertyKeyframes({ animations, propertyPath }))
    .sort((a, b) => rowRank(a) - rowRank(b))
    .map(propertyPath => ({ propertyPath }));
}

/** The channels that have curves. The components of a colour are "shared": one curve eases them all. */
export function getCurveChannels(
  property: PropertyAddress,
): { easingMode: 'shared' | 'independent'; channels: { componentKey: string }[] } | null {
  const channels = Object.entries(propertyChannels(property))
    .filter(([, channel]) => isScalarChannel(channel))
    .map(([componentKey]) => ({ componentKey }));
  // The number of scalar channels alone decides: more than one means that they share a curve.
  return channels.length > 0
    ? { easingMode: channels.length > 1 ? 'shared' : 'independent', channels }
    : null;
}

export function getScalarComponentChannel({
  componentKey,
  ...property
}: PropertyAddress & { componentKey: string }): { channel: ScalarChannel; componentKey: string } | null {
  const channel = propertyChannels(property)[componentKey];
  // Normalizing makes a sorted copy with limited handles, so positions in it may differ from those
  // in the stored channel.
  return isScalarChannel(channel) ? { channel: normalizeScalarChannel({ channel }), componentKey } : null;
}

export function findKeyframeContext({
  keyframeId,
  ...component
}: KeyframeAddress & { componentKey: string }): KeyframeContext | null {
  const found = getScalarComponentChannel(component);
  const keys = found?.channel.keys ?? [];
  const keyframeIndex = keys.findIndex(key => key.id === keyframeId);
  const keyframe = keys[keyframeIndex];
  // For an unknown id findIndex gives -1, and reading that index gives undefined, so this one
  // check covers a missing channel and a missing key.
  if (!found || !keyframe) return null;
  // The neighbours are null at either end of the channel, where no segment exists on that side.
  return {
    ...found,
    keyframe,
    keyframeIndex,
    previousKey: keys[keyframeIndex - 1] ?? null,
    nextKey: keys[keyframeIndex + 1] ?? null,
  };
}

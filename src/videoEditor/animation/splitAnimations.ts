/*
 * Cuts animations in two at a local time so that both halves go on showing what the whole showed.
 * `splitElementAnimations` has `splitAnimations` cut each channel of each property, then gives a
 * base value to properties that a half has no keys for. Channel splitters add a key at the cut
 * where needed, and `cutAt` shares out the keys and counts the right half's times from zero.
 * Bezier segments are subdivided, so their shape survives the cut.
 */
import type { TimelineElement } from '../model/elements';
import { generateUUID } from '../model/ids';
import type {
  AnimationChannel,
  DiscreteChannel,
  ElementAnimations,
  Keyframe,
  ScalarChannel,
} from '../model/keyframes';
import { lerp } from '../model/numbers';
import { type MediaTime, toMediaTime } from '../model/time';
import { type ControlValues, controlPoints, progressAtTime, type Segment } from './bezier';
import { resolvePropertyBinding } from './bindings';
import {
  type AnyKey,
  type ComponentChannels,
  isDiscreteChannel,
  mapKeys,
  normalizeScalarChannel,
  type PropertyAddress,
  propertyChannels,
  withPropertyChannels,
} from './channels';
import { hasPropertyKeyframes } from './readKeyframes';
import { sampleAnimatedProperty, sampleDiscreteChannel, sampleScalarChannel } from './sample';

/**
 * The two ids are for the keys made at the cut, one in each half; they go unused when no key is
 * made.
 */
interface ChannelSplit<Channel> {
  channel: Channel;
  splitTime: MediaTime;
  leftBoundaryId: string;
  rightBoundaryId: string;
  /** Whether each half gets a key with the value at the cut. */
  shouldIncludeSplitBoundary?: boolean;
}

/** A half without keys is absent. */
interface ChannelHalves<Channel> {
  leftChannel?: Channel;
  rightChannel?: Channel;
}

/** A key at the cut goes to both halves. The right one's times count from the cut. */
function cutAt<Channel extends AnimationChannel>(
  channel: Channel,
  splitTime: MediaTime,
  leftKeys: AnyKey[] = channel.keys,
  rightKeys: AnyKey[] = channel.keys,
): ChannelHalves<Channel> {
  // `mapKeys` swaps the keys within the channel given, so the half stays a channel of the same
  // kind.
  const half = (keys: AnyKey[]) => (keys.length > 0 ? mapKeys(channel, () => keys) : undefined);
  // Cut at 40, keys at 10, 40 and 70 become 10 and 40 on the left, 0 and 30 on the right.
  return {
    leftChannel: half(leftKeys.filter(key => key.time <= splitTime)),
    rightChannel: half(
      rightKeys.filter(key => key.time >= splitTime).map(key => ({ ...key, time: key.time - splitTime })),
    ),
  };
}

export function splitDiscreteChannel({
  channel,
  splitTime: time,
  leftBoundaryId,
  rightBoundaryId,
  shouldIncludeSplitBoundary = true,
}: ChannelSplit<DiscreteChannel>): ChannelHalves<DiscreteChannel> {
  const value = sampleDiscreteChannel(channel, time);
  // No key is added if the caller wants none, if the channel has no value to hold, or if a key
  // already stands at the cut, which both halves then receive.
  if (!shouldIncludeSplitBoundary || value === undefined || channel.keys.some(key => key.time === time))
    return cutAt(channel, time);
  // Each half is cut from its own list: a key at the cut passes both filters, so a single list
  // would put both boundary keys in each half.
  const withBoundary = (id: string) => [...channel.keys, { id, time, value }];
  return cutAt(channel, time, withBoundary(leftBoundaryId), withBoundary(rightBoundaryId));
}

/** De Casteljau's construction on one axis: the four handles of the two halves, each relative to its key. */
function subdivide([p0, p1, p2, p3]: ControlValues, progress: number): ControlValues {
  // For 0, 10, 20, 30 at progress 0.5, the first round gives 5, 15, 25, the second 10 and 20, and
  // the joint is 15. The handles are then 5, -5, 5 and -5.
  const [m, q, a] = [lerp(p0, p1, progress), lerp(p1, p2, progress), lerp(p2, p3, progress)];
  const [n, s] = [lerp(m, q, progress), lerp(q, a, progress)];
  const joint = lerp(n, s, progress);
  // In order: out of the left key, into the joint, out of the joint, into the right key. The outer
  // two count from the ends, the inner two from the joint.
  return [m - p0, n - joint, s - joint, a - p3];
}

/** The segment as two that together draw the same curve; the inner keys still need their ids. */
function splitSegment({ leftKey, rightKey }: Segment, time: MediaTime, value: number): [Segment, Segment] {
  const { segmentToNext, tangentMode } = leftKey;
  // Takes over the left key's `segmentToNext`, so the part after the cut is drawn in the same way
  // as the part before it.
  const cut: Keyframe = { id: '', time, value, segmentToNext };
  // Steps and lines have no handles to work out. Nothing follows the cut within the left half, so
  // its closing key is plainly linear.
  if (segmentToNext !== 'bezier') {
    return [
      { leftKey, rightKey: { ...cut, segmentToNext: 'linear' } },
      { leftKey: cut, rightKey },
    ];
  }
  const { times, values } = controlPoints({ leftKey, rightKey });
  // Both axes are divided at the same progress, the one that `sampleSegment` finds for this time.
  // Otherwise the joint would miss the sampled value and the curve would bend.
  const progress = progressAtTime(times, time);
  const [dt, dv] = [subdivide(times, progress), subdivide(values, progress)];
  // Only `dt` goes through `toMediaTime`, as it is a time; `dv` stays a plain number.
  const handle = (index: 0 | 1 | 2 | 3) => ({ dt: toMediaTime({ time: dt[index] }), dv: dv[index] });
  return [
    {
      leftKey: { ...leftKey, rightHandle: handle(0) },
      rightKey: { ...cut, tangentMode, leftHandle: handle(1) },
    },
    {
      leftKey: { ...cut, tangentMode, rightHandle: handle(2) },
      rightKey: { ...rightKey, leftHandle: handle(3) },
    },
  ];
}

export function splitScalarChannel({
  channel,
  splitTime: time,
  leftBoundaryId,
  rightBoundaryId,
  shouldIncludeSplitBoundary = true,
}: ChannelSplit<ScalarChannel>): ChannelHalves<ScalarChannel> {
  const { keys } = normalizeScalarChannel({ channel });
  const index = keys.findIndex(key => key.time >= time);
  const [leftKey, rightKey] = [keys[index - 1], keys[index]];
  // Without a key on both sides there is no segment to divide: before the first key or after the
  // last, one half simply gets no keys. A key exactly at the cut serves both halves as it is.
  if (!shouldIncludeSplitBoundary || !leftKey || !rightKey || rightKey.time === time)
    return cutAt(channel, time);

  const [left, right] = splitSegment(
    { leftKey, rightKey },
    time,
    sampleScalarChannel({ channel, time, fallbackValue: leftKey.value }),
  );
  // Of keys A, B, C, D with the cut between B and C, the left half is A, B, cut and the right one
  // cut, C, D. B and C are the copies with shortened handles, so the slices must leave the old
  // ones out.
  const leftKeys = [...keys.slice(0, index - 1), left.leftKey, { ...left.rightKey, id: leftBoundaryId }];
  const rightKeys = [{ ...right.leftKey, id: rightBoundaryId }, right.rightKey, ...keys.slice(index + 1)];
  return cutAt(channel, time, leftKeys, rightKeys);
}

export function splitChannel({
  channel,
  ...split
}: ChannelSplit<AnimationChannel>): ChannelHalves<AnimationChannel> {
  // Whatever isn't discrete is taken for scalar.
  return isDiscreteChannel(channel)
    ? splitDiscreteChannel({ channel, ...split })
    : splitScalarChannel({ channel, ...split });
}

export function splitAnimations({
  animations,
  splitTime,
  shouldIncludeSplitBoundary,
}: {
  animations: ElementAnimations | undefined;
  splitTime: MediaTime;
  shouldIncludeSplitBoundary?: boolean;
}): { leftAnimations?: ElementAnimations; rightAnimations?: ElementAnimations } {
  let leftAnimations: ElementAnimations | undefined;
  let rightAnimations: ElementAnimations | undefined;
  for (const propertyPath of Object.keys(animations ?? {})) {
    // One pair of ids for each property, not for each channel, so the boundary keys of a colour's
    // components share their id. An undefined `shouldIncludeSplitBoundary` falls to the splitters'
    // default, true.
    const split = {
      splitTime,
      shouldIncludeSplitBoundary,
      leftBoundaryId: generateUUID(),
      rightBoundaryId: generateUUID(),
    };
    const left: Partial<ComponentChannels> = {};
    const right: Partial<ComponentChannels> = {};
    for (const [key, channel] of Object.entries(propertyChannels({ animations, propertyPath }))) {
      const halves = splitChannel({ channel, ...split });
      left[key] = halves.leftChannel;
      right[key] = halves.rightChannel;
    }
    leftAnimations = withPropertyChannels({ animations: leftAnimations, propertyPath }, left);
    rightAnimations = withPropertyChannels({ animations: rightAnimations, propertyPath }, right);
  }
  return { leftAnimations, rightAnimations };
}

/** The element with what a property shows at a local time as its own value, for when it has no keyframes. */
export function keepShownValue<Element extends TimelineElement>(
  element: Element,
  property: PropertyAddress,
  localTime: MediaTime,
): Element {
  const binding = resolvePropertyBinding({ element, path: property.propertyPath });
  if (!binding) return element;
  // Samples the animations in `property`, not those of the element, which may already have lost
  // the keys in question.
  const value = sampleAnimatedProperty({ ...property, localTime, fallbackValue: binding.getBaseValue() });
  return binding.setBaseValue({ value }) as Element;
}

/**
 * The element twice, with the animations of either side of a local time; ids, times and trims are the caller's to set.
 * A side that gets no key of a property takes the value that it showed as its base, or a faded-out clip would come back.
 */
export function splitElementAnimations<Element extends TimelineElement>(
  element: Element,
  splitTime: MediaTime,
): { left: Element; right: Element } {
  const { animations } = element;
  const { leftAnimations, rightAnimations } = splitAnimations({ animations, splitTime });

  // Starts from the element with its half of the animations, and folds in a base value for each
  // property without keys there. The values come from the uncut animations at the cut. If a value
  // falls from 1 at time 0 to 0 at 20 and holds, a cut at 50 leaves the right half no keys, and
  // its base becomes 0.
  function piece(kept: ElementAnimations | undefined): Element {
    return Object.keys(animations ?? {})
      .filter(propertyPath => !hasPropertyKeyframes({ animations: kept, propertyPath }))
      .reduce((result, propertyPath) => keepShownValue(result, { animations, propertyPath }, splitTime), {
        ...element,
        animations: kept,
      });
  }

  return { left: piece(leftAnimations), right: piece(rightAnimations) };
}

/*
 * Checks how keyframes are sampled, edited, copied and split, how timing curves turn into handles,
 * and how volume and fades make up the gain. The builder `channel` takes keys as time in seconds,
 * value and optional curve settings, and names them 'k0', 'k1' and so on. The edits return new
 * animations instead of changing the old ones, so the tests pass each result on to the next call.
 * Most expected values are worked out by hand; the split test compares the pieces with the unsplit
 * channel.
 */
import { audioClip, channel, seconds, textClip, videoClip } from '@tests/builders/cut';
import { expect, test } from 'vitest';
import type { TimelineElement } from '../model/elements';
import type { ElementAnimations, ScalarChannel } from '../model/keyframes';
import { getElementBaseParams } from '../params/elementParams';
import { cubicBezierToKeyframeHandles, keyframeSegmentToCubicBezier } from './bezier';
import { resolvePropertyBinding } from './bindings';
import { propertyChannels } from './channels';
import {
  copyAnimations,
  moveKeyframe,
  patchKeyframeCurve,
  removeKeyframe,
  upsertKeyframe,
} from './editKeyframes';
import { elementGainAt, hasGainAutomation } from './gain';
import { effectParamPath } from './propertyPaths';
import { findKeyframeContext, listPropertyKeyframes } from './readKeyframes';
import { resolveEffectParams, sampleParams } from './resolveParams';
import { sampleAnimatedProperty, sampleScalarChannel } from './sample';
import { splitElementAnimations } from './splitAnimations';

/**
 * No channel that is sampled here reaches -1, so that value means that the fallback was used.
 */
const valueAt = (channel: ScalarChannel, at: number) =>
  sampleScalarChannel({ channel, time: seconds(at), fallbackValue: -1 });
/**
 * Reads a param as a viewer would see it at that time of the element: the base params with the
 * animations applied.
 */
const paramAt = (element: TimelineElement, key: string, at: number) =>
  sampleParams({
    params: getElementBaseParams(element),
    animations: element.animations,
    localTime: seconds(at),
  })[key];

/**
 * Goes through the property's binding, as the value's form depends on the property: a colour is
 * spread over several channels. A path without a binding returns the same element.
 */
function withKey(
  element: TimelineElement,
  path: string,
  at: number,
  value: unknown,
  keyframeId?: string,
): TimelineElement {
  const binding = resolvePropertyBinding({ element, path });
  if (!binding) return element;
  return {
    ...element,
    animations: upsertKeyframe({
      ...binding,
      animations: element.animations,
      propertyPath: path,
      time: seconds(at),
      value,
      keyframeId,
    }),
  };
}

/** The CSS timing function "ease" from 0 to 100 within four seconds, from the second one on. */
const eased = channel(
  [1, 0, { segmentToNext: 'bezier', rightHandle: { dt: seconds(1), dv: 10 } }],
  [5, 100, { leftHandle: { dt: seconds(-3), dv: 0 } }],
);
/**
 * The setting on a key governs the segment after it: 10 holds from second 1 up to 3, then a line
 * runs from 20 to 40.
 */
const stepped = channel([1, 10, { segmentToNext: 'step' }], [3, 20], [4, 40]);

// Each row gives the keys, the time in seconds and the expected value. Where two keys share a
// time, the first counts at that time and the second leads on from there: 5 at second 1, and
// halfway from 9 to 11 at 1.5. A bezier segment without handles is a line, so a third of the way
// from 0 to 30 gives 10.
test.each<[string, ScalarChannel, number, number]>([
  ['no keys', channel(), 1, -1],
  ['before the only key', channel([2, 7]), 0, 7],
  ['after the last key', stepped, 9, 40],
  ['just before a step ends', stepped, 2.999, 10],
  ['at the end of a step', stepped, 3, 20],
  ['halfway along a line of unsorted keys', channel([2, 30], [0, 10]), 1, 20],
  ['at two keys of one time', channel([0, 0], [1, 5], [1, 9], [2, 11]), 1, 5],
  ['after two keys of one time', channel([0, 0], [1, 5], [1, 9], [2, 11]), 1.5, 10],
  ['a curve without handles', channel([0, 0, { segmentToNext: 'bezier' }], [3, 30]), 1, 10],
  ['halfway through "ease"', eased, 3, 80.2403],
])('sampling %s', (_, keys, at, expected) => {
  expect(valueAt(keys, at)).toBeCloseTo(expected, 3);
});

test('keys of another kind than the property leave it at its base value', () => {
  const animations: ElementAnimations = {
    number: channel([0, 1]),
    text: { keys: [{ id: 'k', time: 5, value: 'on' }] },
  };
  const sample = (propertyPath: string, fallbackValue: number | string) =>
    sampleAnimatedProperty({ animations, propertyPath, localTime: 0, fallbackValue });
  // 'number' has numeric keys but a text as its base, and 'text' the reverse, so both keep the
  // base. The third call has matching kinds and gets the key's value.
  expect([sample('number', 'base'), sample('text', 3), sample('text', 'base')]).toEqual(['base', 3, 'on']);
});

test('an upsert updates the key at its time, moves the key that it names, and refuses what the param refuses', () => {
  const clip = videoClip('a', {
    animations: { opacity: channel([1, 0, { segmentToNext: 'step' }], [3, 1]) },
  });
  const keys = (element: TimelineElement) =>
    listPropertyKeyframes({ animations: element.animations }).map(key => [
      key.id,
      key.time,
      key.value,
      key.interpolation,
    ]);
  // There is a key at second 1 already, so it keeps its id and its step and takes the new value.
  expect(keys(withKey(clip, 'opacity', 1, 0.5))[0]).toEqual(['k0', seconds(1), 0.5, 'step']);
  // Naming 'k0' moves it from second 1 to 4, past the key at 3. It is therefore second in the
  // list, which follows time.
  expect(keys(withKey(clip, 'opacity', 4, 0.25, 'k0'))[1]).toEqual(['k0', seconds(4), 0.25, 'step']);
  // A refused value gives back the very same object, so `toBe` and not `toEqual`.
  expect(withKey(clip, 'opacity', 2, 'half').animations).toBe(clip.animations);
  for (const path of ['blendMode', 'fontSize'])
    expect(resolvePropertyBinding({ element: clip, path })).toBeNull();
});

test('a colour blends in linear light, and its four components move, copy and go as one keyframe', () => {
  // Halfway in linear light is 0.5, which is about 0.735 in sRGB, or bc; blending the stored
  // values would give 80. The opacity is averaged directly: ff and 80 give c0.
  const title = withKey(withKey(textClip('t'), 'color', 0, '#000000', 'dark'), 'color', 2, '#ffffff80');
  expect(paramAt(title, 'color', 1)).toBe('#bcbcbcc0');

  const dark = { animations: title.animations, propertyPath: 'color', keyframeId: 'dark' };
  // The dark key lands on the time of the white one. Both stay, told apart by their ids, and the
  // copy gives each a new id that its four components share; otherwise they wouldn't be listed as
  // one keyframe.
  const copy = copyAnimations({
    animations: moveKeyframe({ ...dark, time: seconds(2) }),
    shouldRegenerateKeyframeIds: true,
  });
  expect(
    listPropertyKeyframes({ animations: copy }).map(key => [key.id === 'dark', key.time, key.value]),
  ).toEqual([
    [false, seconds(2), '#000000'],
    [false, seconds(2), '#ffffff80'],
  ]);

  const rest = removeKeyframe(dark);
  expect(
    Object.values(propertyChannels({ animations: rest, propertyPath: 'color' })).map(
      ({ keys }) => keys.length,
    ),
  ).toEqual([1, 1, 1, 1]);
  const keyframeId = listPropertyKeyframes({ animations: rest })[0]?.id ?? '';
  // Removing the last keyframe leaves undefined, not an object with empty channels.
  expect(removeKeyframe({ ...dark, animations: rest, keyframeId })).toBeUndefined();
});

test("an effect's param is keyed and sampled although it was never stored", () => {
  // The stored params are empty, so the effect's type has to supply what 'intensity' is. From 0 to
  // 100 within two seconds makes 50 at second 1.
  const effect = { id: 'fx', type: 'blur', params: {}, enabled: true };
  const path = effectParamPath({ effectId: 'fx', paramKey: 'intensity' });
  const { animations } = withKey(withKey(videoClip('a', { effects: [effect] }), path, 0, 0), path, 2, 100);
  expect(
    resolveEffectParams({
      effectId: 'fx',
      effectType: 'blur',
      params: {},
      animations,
      localTime: seconds(1),
    }),
  ).toEqual({ intensity: 50 });
});

test.each([
  ['a curve', eased],
  ['a step and a line', stepped],
])('wherever %s is split, both pieces show what the whole showed', (_, keys) => {
  const path = 'transform.positionX';
  // The base value of -500 is far from the keyed ones, so a piece that lost its keys would be
  // noticed.
  const element = videoClip('a', { length: 6, params: { [path]: -500 }, animations: { [path]: keys } });
  for (const cut of [0.5, 1, 1.7, 3, 3.5, 5.5]) {
    // The cuts fall before the first key, on keys, between them and, for the curve, after the
    // last. The right piece counts its time from the cut, hence `at - cut` below; the moment of
    // the cut itself belongs to it.
    const { left, right } = splitElementAnimations(element, seconds(cut));
    // An eighth is exact in binary, so adding it up doesn't drift away from the cuts and keys.
    for (let at = 0; at < 6; at += 0.125) {
      const shown = at < cut ? paramAt(left, path, at) : paramAt(right, path, at - cut);
      expect(shown, `cut at ${cut}, shown at ${at}`).toBeCloseTo(valueAt(keys, at), 2);
    }
  }
});

test('a timing curve becomes handles and comes back; a flat segment needs a height', () => {
  const address = {
    animations: { x: channel([0, 10], [2, 30]) } as ElementAnimations | undefined,
    propertyPath: 'x',
    componentKey: 'value',
  };
  // Looks the keys up anew on each call, so it sees the latest `address.animations`.
  function segment() {
    const { keyframe, nextKey } = findKeyframeContext({ ...address, keyframeId: 'k0' }) ?? {};
    if (!keyframe || !nextKey) throw new Error('No segment');
    return { leftKey: keyframe, rightKey: nextKey };
  }
  // The segment lasts 2 seconds and rises by 20, so the first point (0.25, -0.5) lies half a
  // second after the left key and 10 below it. The 1.4 is a time beyond the segment and comes back
  // as 1, whereas the heights -0.5 and 1.5 may overshoot.
  const { rightHandle, leftHandle } =
    cubicBezierToKeyframeHandles({ ...segment(), cubicBezier: [0.25, -0.5, 1.4, 1.5] }) ?? {};
  address.animations = patchKeyframeCurve({
    ...address,
    keyframeId: 'k0',
    patch: { segmentToNext: 'bezier', rightHandle },
  });
  // Each handle is stored on its own key, so one curve takes two patches: the right handle on 'k0'
  // and the left one on 'k1'.
  address.animations = patchKeyframeCurve({ ...address, keyframeId: 'k1', patch: { leftHandle } });
  expect(keyframeSegmentToCubicBezier(segment())).toEqual([0.25, -0.5, 1, 1.5]);

  // Null removes the handle, and the segment stays a bezier.
  address.animations = patchKeyframeCurve({ ...address, keyframeId: 'k0', patch: { rightHandle: null } });
  expect(segment().leftKey).toEqual({ id: 'k0', time: 0, value: 10, segmentToNext: 'bezier' });
  // With 10 at both ends there is no height to measure the handles against, hence null.
  // `referenceSpanValue` supplies one.
  const flat = { ...segment(), rightKey: { ...segment().rightKey, value: 10 } };
  expect(keyframeSegmentToCubicBezier(flat)).toBeNull();
  expect(keyframeSegmentToCubicBezier({ ...flat, referenceSpanValue: 1 })).not.toBeNull();
});

test('gain follows the volume, its keyframes and the fades', () => {
  const faded = audioClip('a', {
    length: 1,
    params: { volume: 20 },
    fadeIn: seconds(0.5),
    fadeOut: seconds(0.25),
  });
  // The volume is in decibels, so 20 is a gain of 10. Halfway through the fade-in that makes 5;
  // the fade-out starts at 0.75, still at 10, and ends at 0. Unlike the fades, `localTime` is
  // given here without `seconds`.
  const gains = [0, 0.25, 0.5, 0.75, 1].map(localTime => elementGainAt({ element: faded, localTime }));
  expect(gains).toEqual([0, 5, 10, 10, 0]);
  expect(elementGainAt({ element: faded, trackMuted: true, localTime: 0.5 })).toBe(0);

  // Interpolated in decibels: halfway from 0 to -40 is -20, a gain of 0.1. Blending the gains
  // themselves would give about 0.5.
  const keyed = audioClip('a', { animations: { volume: channel([0, 0], [2, -40]) } });
  expect(elementGainAt({ element: keyed, localTime: 1 })).toBeCloseTo(0.1);
  // Fades count as automation even without keyframes.
  expect([faded, keyed, audioClip('a')].map(element => hasGainAutomation({ element }))).toEqual([
    true,
    true,
    false,
  ]);
});

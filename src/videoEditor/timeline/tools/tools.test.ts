import { channel, seconds, textClip, track, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { describe, expect, test } from 'vitest';
import type { CubicBezier } from '../../animation/bezier';
import { sampleAnimatedProperty } from '../../animation/sample';
import type { ElementPatch, VideoElement } from '../../model/elements';
import { splitElement } from '../edits/splitElement';
import { applyCurveToAnimations, buildCurveUpdates } from './curves/curveEdits';
import { LINEAR_CURVE, resolveCurveEditorState } from './curves/curveState';
import { selectKeyframeRange, toggleKeyframeSelection } from './keyframes/keyframeSelection';
import { buildReversePatch, buildUnreversePatch } from './reverse/reversePatches';
import { formatShortcutKey } from './shortcuts/shortcutList';
import { mirrorHorizontally, rotate90 } from './toolbar/turnElement';

const ref = (name: string) => {
  const [propertyPath = '', keyframeId = ''] = name.split(' ');
  return { trackId: 'titles', elementId: 'title', propertyPath, keyframeId };
};

describe('curves', () => {
  const animations = {
    opacity: channel([0, 0], [1, 0.5], [2, 0.5], [3, 1, { segmentToNext: 'step' }], [4, 0]),
    color: {
      r: channel([0, 1], [1, 1]),
      g: channel([0, 1], [1, 0]),
      b: channel([0, 0], [1, 0.5]),
      a: channel([0, 1], [1, 1]),
    },
  };
  function open(...names: string[]) {
    const editor = openCut({ overlay: [track('titles', [textClip('title', { animations })])] });
    const resolve = () =>
      resolveCurveEditorState({ tracks: tracksOf(editor), selectedKeyframes: names.map(ref) });
    function commit(curve: CubicBezier) {
      const state = resolve();
      if (state.status !== 'ready') throw new Error(state.message);
      editor.timeline.updateKeyframeCurves({ keyframes: buildCurveUpdates(state, curve) });
      const committed = tracksOf(editor).overlay[0]?.elements[0]?.animations;
      expect(applyCurveToAnimations(state, curve)).toEqual(committed);
      return committed;
    }
    return { resolve, commit };
  }

  test.each([
    [['opacity k0', 'opacity k1', 'opacity k2'], { reason: 'multiple-keyframes-selected' }],
    [['opacity k0', 'opacity k2'], { reason: 'selected-keyframes-are-not-adjacent' }],
    [['opacity k4'], { reason: 'selected-keyframe-has-no-next-segment' }],
    [['color k0', 'opacity k3'], { reason: 'selected-segment-is-hold' }],
    [['opacity k1', 'opacity k0'], { cubicBezier: LINEAR_CURVE }],
  ])('of %j', (names, state) => {
    expect(open(...names).resolve()).toMatchObject(state);
  });

  test('a level segment takes its height from a neighbour, and each component of a colour its own', () => {
    const { resolve, commit } = open('color k0', 'opacity k1');
    const curve: CubicBezier = [0.25, 0.5, 0.75, 1];
    const rising = (dv: number) => ({ rightHandle: { dt: seconds(0.25), dv } });
    expect(commit(curve)).toMatchObject({
      opacity: { keys: { 1: rising(0.25) } },
      color: { r: animations.color.r, g: { keys: { 0: rising(-0.5) } }, b: { keys: { 0: rising(0.25) } } },
    });
    expect(resolve()).toMatchObject({ cubicBezier: curve });
    expect(commit(LINEAR_CURVE)).toEqual(animations);
  });
});

test('a range of keyframes turns about its anchor, and the modifier adds and removes', () => {
  const { selection } = openCut();
  const orderedKeyframes = ['x 0', 'y 0', 'x 1', 'y 1'].map(ref);
  const rangeTo = (name: string) =>
    selectKeyframeRange(selection, { orderedKeyframes, targetKeyframes: [ref(name)], isAdditive: false });
  toggleKeyframeSelection(selection, { keyframes: [ref('y 0')], isMultiKey: false });
  rangeTo('y 1');
  expect(selection.getSelectedKeyframes()).toEqual(['y 0', 'x 1', 'y 1'].map(ref));
  rangeTo('x 0');
  for (const name of ['y 0', 'y 1'])
    toggleKeyframeSelection(selection, { keyframes: [ref(name)], isMultiKey: true });
  expect(selection.getSelectedKeyframes()).toEqual(['x 0', 'y 1'].map(ref));
});

test('the pieces of a reversed clip play their own pictures when turned forwards again', () => {
  const element = videoClip('a', {
    length: 2,
    retime: { rate: 2 },
    trimStart: seconds(1),
    trimEnd: seconds(5),
    sourceDuration: seconds(10),
  });
  const reversed = {
    ...element,
    ...buildReversePatch(element, 'copy', seconds(4.02)),
  };
  const { left, right } = splitElement(reversed, seconds(0.5));
  const restored = ([reversed, left, right] as VideoElement[]).map(
    clip => clip.reversedFrom && buildUnreversePatch(clip, clip.reversedFrom),
  );
  expect(restored).toMatchObject([
    { mediaId: 'film', trimStart: seconds(1), trimEnd: seconds(5), sourceDuration: seconds(10) },
    { trimStart: seconds(4), trimEnd: seconds(5) },
    { trimStart: seconds(1), trimEnd: seconds(6) },
  ]);
});

test('mirror and quarter turn act on the whole of an eased animation, and as the picture is seen', () => {
  const eased = { segmentToNext: 'bezier', rightHandle: { dt: seconds(0.5), dv: 2 } } as const;
  const element = videoClip('a', {
    animations: {
      'transform.scaleX': channel([0, 1, eased], [2, 2]),
      'transform.rotate': channel([0, 0, eased], [2, 300]),
    },
  });
  const seen = ({ animations }: ElementPatch) =>
    ['transform.scaleX', 'transform.rotate'].map(propertyPath =>
      Number(sampleAnimatedProperty({ animations, propertyPath, localTime: seconds(1), fallbackValue: 0 })),
    );
  const [scale = 0, angle = 0] = seen(element);
  expect(seen(mirrorHorizontally(element))).toEqual([-scale, -angle]);
  expect(seen(rotate90(element))).toEqual([scale, expect.closeTo(angle + 90)]);
  const turned = [1, 2, 3, 4].reduce(clip => ({ ...clip, ...rotate90(clip) }), element);
  expect(turned.animations).toEqual(element.animations);
});

test('keys are named as on a keyboard', () => {
  const keys = ['backspace', 'space', 'enter', 'shift+left', 'shift+/', 'escape'];
  expect(keys.map(key => formatShortcutKey({ key }))).toEqual([
    'Backspace',
    'Space',
    'Enter',
    'Shift+←',
    'Shift+/',
    'escape',
  ]);
});

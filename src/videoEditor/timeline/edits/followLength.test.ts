import { channel, mediaAsset, seconds, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { DEFAULT_FPS as fps } from '../../model/defaults';
import { buildRenderTree } from '../../render/tree/buildRenderTree';
import { TransitionNode } from '../../render/tree/nodes';
import { listTimedKeyframes } from '../tools/keyframes/keyframeMarks';
import { collectTrimMembers, computeTrimResult, type TrimSide } from '../tracks/gestures/trim';
import { applyValuesAtPlayhead } from './applyValuesAtPlayhead';
import { propertyValueAt } from './keyframeCommands';

const ref = { trackId: 'main', elementId: 'a' };
const eased = { segmentToNext: 'bezier', rightHandle: { dt: seconds(3), dv: 0 } } as const;
const clip = videoClip('a', {
  length: 8,
  fadeIn: seconds(1),
  fadeOut: seconds(3),
  animations: { opacity: channel([1, 0, eased], [5, 1], [8, 0.5]) },
});

function open() {
  const editor = openCut({ main: [clip, videoClip('b', { at: 8 })], assets: [mediaAsset('film')] });
  const { timeline } = editor;
  const current = () => timeline.getElementByRef(ref) ?? expect.fail('The clip is gone.');
  function trim(side: TrimSide, by: number) {
    const members = collectTrimMembers({ tracks: tracksOf(editor), elements: [ref], mainTrackMagnet: true });
    timeline.updateElements(computeTrimResult({ members, side, deltaTime: seconds(by), fps }));
  }
  const setRate = (rate: number) => timeline.updateElementRetime({ ...ref, retime: { rate } });
  return { editor, current, trim, setRate };
}

const opacityAt = (element: Parameters<typeof listTimedKeyframes>[1], at: number) =>
  Number(propertyValueAt(element, 'opacity', seconds(at)));

test('keyframes stay on their pictures when the head is trimmed, and come back with it', () => {
  const { current, trim } = open();
  trim('left', 2);
  for (const at of [0, 1.5, 3, 6]) expect(opacityAt(current(), at)).toBeCloseTo(opacityAt(clip, at + 2));
  expect(listTimedKeyframes('main', current()).map(({ time }) => time)).toEqual([seconds(3), seconds(6)]);
  trim('left', -2);
  expect(current()).toEqual(clip);
});

test('keyframes that a trim has cut off don’t animate what is edited after it', () => {
  const { editor, current, trim } = open();
  const edit = (value: number, playhead: number) => {
    const values = { opacity: value };
    const patch = applyValuesAtPlayhead({ element: current(), playheadTime: seconds(playhead), fps, values });
    editor.timeline.updateElements({ updates: [{ ...ref, patch }] });
  };
  const shown = () => [0, 1, 2.5, 4].map(at => opacityAt(current(), at));
  trim('right', -4);
  editor.timeline.updateElements({
    updates: [{ ...ref, patch: { animations: { opacity: channel([5, 0.5], [6, 1]) } } }],
  });
  edit(0.2, 1);
  expect(shown()).toEqual([0.2, 0.2, 0.2, 0.2]);

  // The same where a keyframe is set first.
  editor.command.undo();
  editor.timeline.upsertKeyframes({
    keyframes: [{ ...ref, propertyPath: 'opacity', time: seconds(1), value: 0.5 }],
  });
  edit(0.2, 1);
  expect(shown()).toEqual([0.2, 0.2, 0.2, 0.2]);
});

test('keyframes and their curves follow a change of speed, there and back', () => {
  const { current, setRate } = open();
  setRate(0.5);
  for (const at of [2, 4, 6, 8]) expect(opacityAt(current(), 2 * at)).toBeCloseTo(opacityAt(clip, at));
  setRate(1);
  expect(current().animations).toEqual(clip.animations);
});

test('fades keep their length while they fit, and share a clip that has become too short', () => {
  const { current, trim, setRate } = open();
  setRate(2);
  expect(current()).toMatchObject({ fadeIn: seconds(1), fadeOut: seconds(3) });
  trim('right', -2);
  expect(current()).toMatchObject({ fadeIn: seconds(0.5), fadeOut: seconds(1.5) });
});

test('a transition plays no longer than its clips, and regains its length with them', () => {
  const { editor, trim } = open();
  const seam = { trackId: 'main', leftElementId: 'a', rightElementId: 'b' };
  editor.timeline.addTransition({ ...seam, type: 'dissolve', duration: seconds(3) });
  const played = () =>
    buildRenderTree({
      ...editor.project.getActive().settings,
      tracks: tracksOf(editor),
      mediaAssets: editor.media.getAssets(),
      duration: editor.timeline.getTotalDuration(),
    }).children.flatMap(node => (node instanceof TransitionNode ? node.params.duration : []));
  trim('right', -7);
  expect(played()).toEqual([seconds(1)]);
  trim('right', 7);
  expect(played()).toEqual([seconds(3)]);
});

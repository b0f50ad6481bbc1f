/*
 * Runs the effect commands through the timeline of an open editor and checks the stored elements
 * after edits, undo and redo. Edits that don't apply must leave the very same tracks object
 * behind. The last test checks the blur's passes by calculation, without drawing.
 */
import { audioClip, channel, track, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { effectParamPath } from '../animation/propertyPaths';
import { buildBlurPasses } from './blur';

const clip = { trackId: 'main', elementId: 'a' };

test('effects are added, set, toggled, reordered and removed, each as a step', () => {
  const effects = [{ id: 'old', type: 'sepia', params: { amount: 10 }, enabled: true }];
  // A keyframe channel on the old effect's param, there to show that removing the effect takes its
  // animation along.
  const animations = { [effectParamPath({ effectId: 'old', paramKey: 'amount' })]: channel([0, 10]) };
  const editor = openCut({ main: [videoClip('a', { effects, animations })] });
  const { timeline, command } = editor;
  const before = tracksOf(editor);

  const effectId = timeline.addClipEffect({ ...clip, effectType: 'blur' }) ?? '';
  // 900 is stored as 500, and `stray` is dropped because the blur defines no such param.
  timeline.updateClipEffectParams({ ...clip, effectId, params: { intensity: 900, stray: 1 } });
  timeline.toggleClipEffect({ ...clip, effectId });
  timeline.reorderClipEffects({ ...clip, fromIndex: 1, toIndex: 0 });
  const blur = { id: effectId, type: 'blur', params: { intensity: 500 }, enabled: false };
  expect(timeline.getElementByRef(clip)).toHaveProperty('effects', [blur, ...effects]);
  timeline.removeClipEffect({ ...clip, effectId: 'old' });

  while (command.canUndo()) command.undo();
  // `toBe` asks for the same object, not an equal copy: undoing all steps must bring back the
  // original tracks.
  expect(tracksOf(editor)).toBe(before);
  while (command.canRedo()) command.redo();
  // The expected clip has no animations, so the old effect's channel must be gone after the redo
  // as well.
  expect(timeline.getElementByRef(clip)).toEqual(videoClip('a', { effects: [blur] }));
});

test('sound, unknown types and unknown ids leave the tracks alone', () => {
  const editor = openCut({ main: [videoClip('a')], audio: [track('music', [audioClip('song')])] });
  const before = tracksOf(editor);
  expect(
    editor.timeline.addClipEffect({ trackId: 'music', elementId: 'song', effectType: 'blur' }),
  ).toBeNull();
  expect(editor.timeline.addClipEffect({ ...clip, effectType: 'sparkle' })).toBeNull();
  editor.timeline.toggleClipEffect({ ...clip, effectId: 'none' });
  // The clip has no effects, so index 3 finds nothing to move.
  editor.timeline.reorderClipEffects({ ...clip, fromIndex: 3, toIndex: 0 });
  expect(tracksOf(editor)).toBe(before);
});

test.each([
  [0, 0],
  [3, 0],
  [100, 40],
  [900, 900],
])('the passes of a blur of %d by %d add up to it', (sigmaX, sigmaY) => {
  const passes = buildBlurPasses({ sigmaX, sigmaY });
  // Blurs applied in turn combine as the root of the sum of their squared sigmas: 3 and then 4
  // blur like 5. Passes alternate between the axes, with x at even and y at odd positions.
  const total = (axis: number) =>
    Math.hypot(...passes.filter((_, index) => index % 2 === axis).map(pass => Number(pass.uniforms.u_sigma)));
  expect([total(0), total(1)]).toEqual([expect.closeTo(sigmaX), expect.closeTo(sigmaY)]);
  expect(passes.length === 0).toBe(sigmaX === 0);
});

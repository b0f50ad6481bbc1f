/*
 * Checks the plain functions behind prompts and the viewer without rendering anything: rewriting,
 * risk labels, heading readouts, mannequin positions and capture sizes.
 */
import { expect, test } from 'vitest';
import { adaptPromptForPanorama } from './prompt/adaptPrompt';
import { riskLabelsOf } from './prompt/risks';
import { moveActor, newActor, sphereHud, stripHud } from './viewer/records';
import { captureSize } from './viewer/sphereScene';
import { stripShape } from './viewer/stripScene';

test.each([
  ['  a quiet valley ', 'a quiet valley', []],
  ['front view of a lake', 'environment-first panoramic view of a lake', []],
  ['a lake, 8k resolution', 'a lake, high production quality', ['高密度细节']],
])('%s is sent as %s', (prompt, sent, labels) => {
  // A risk label does not imply a wrapped prompt: '8k resolution' is labelled as dense detail, yet
  // only the phrase is replaced.
  expect([adaptPromptForPanorama(prompt), riskLabelsOf(prompt)]).toEqual([sent, labels]);
});

test('a hero becomes a landmark of the space around the viewer', () => {
  const hangar = adaptPromptForPanorama('A mecha centered in a foggy hangar, cyan and red light');
  // The word 'foggy' is enough for the fog clause, and both colours are picked up from the prompt.
  expect(hangar).toMatch(/volumetric fog, and a dark moody palette with cyan and red accents\./);
  expect(hangar).not.toContain('tanks');
  const castle = adaptPromptForPanorama('a castle in the center');
  expect(castle).toMatch(
    /^Interpret .* a castle within the surrounding environment Render .*whole composition\.$/,
  );
  // The first pass doubles the landmark wording, because the hero replacement runs after the
  // repair. The second pass repairs it.
  const mecha = adaptPromptForPanorama('A massive sci-fi mecha standing in the center');
  const twice = 'as one major spatial landmark visible within the environment as a major spatial landmark';
  expect(mecha).toContain(twice);
  expect(adaptPromptForPanorama(mecha)).not.toContain(twice);
});

test('the viewer tells where it looks, and mannequins stay on the strip', () => {
  expect(sphereHud({ yaw: -15, pitch: -12.5, fov: 75 })).toBe('HDG 345.0° · PITCH −12.5° · FOV 75°');
  // 3π is 540°, which wraps to 180°; for the new mannequin below, the same angle is half a turn,
  // so 0.5.
  expect(stripHud(3 * Math.PI, 52)).toBe('YAW 180.0° · VFOV 52° · 取景器');
  expect(newActor(3 * Math.PI, [])).toMatchObject({ name: '假人1', yawRatio: 0.5 });
  // The ratio wraps around instead of stopping at the edge: 0.01 − 0.035 = −0.025 becomes 0.975.
  expect(moveActor({ yawRatio: 0.01, baseY: -150 }, { x: 100, y: 300 }, 1000)).toEqual({
    yawRatio: expect.closeTo(0.975),
    baseY: -220,
  });
  // A ratio of 4:1 can be looked up and down, one of 8:1 narrows the view.
  const [high, low] = [4, 8].map(ratio => stripShape({ width: 1000 * ratio, height: 1000 }));
  expect(high).toMatchObject({ fov: 52, highestPitch: expect.closeTo(0.19, 2) });
  expect(low).toMatchObject({ fov: expect.closeTo(41.4, 1), highestPitch: 0 });
  const sizes = [4, 3].map(factor =>
    captureSize({ width: 1600, height: 900 }, { width: 8192, height: 4096 }, factor),
  );
  // Four times 1600 × 900 would be 6400 × 3600, but the size is held at 6144 × 3456 in the same
  // 16:9 shape. Three times fits unreduced.
  expect(sizes).toEqual([
    { width: 6144, height: 3456 },
    { width: 4800, height: 2700 },
  ]);
  // As high as the panorama, and still of the view's shape.
  expect(captureSize({ width: 1600, height: 900 }, { width: 3840, height: 1800 }, 4)).toEqual({
    width: 3200,
    height: 1800,
  });
});

/*
 * Tests the figures, props, model placement and panorama pixels without a renderer, by parsing the
 * shipped files from disk and measuring the results. Shapes are cached by build and pose for the
 * whole run, and each model has one skeleton that every new shape poses again. The order of poses
 * and the choice of their values therefore matter in the tests below.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Box3, Vector3 } from 'three';
import { FBXLoader } from 'three/examples/jsm/loaders/FBXLoader.js';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { expect, test } from 'vitest';
import { bodyTypes, type CharacterRig } from '../records';
import { nominalFigureHeight } from '../scene/rig';
import { readFigureModel } from './figureModel';
import { figureShape } from './figureShapes';
import { normaliseModelPlacement } from './modelFiles';
import {
  blendPanoramaEdges,
  findSeam,
  isEquirectangular,
  panoramaCanvasSize,
  shiftPanoramaSeam,
} from './panoramaPixels';
import { posePresets } from './posePresets';
import { buildProceduralFigure } from './proceduralFigure';
import { buildPropCatalog } from './propCatalog';

const pages = join(import.meta.dirname, '../../../../public');
/**
 * The catalogue's addresses may be percent-encoded, while names on disk are not.
 */
const shipped = (url: string) => readFile(join(pages, decodeURI(url)));

async function openModel() {
  const bytes = await shipped('/models/ue-mannequin-retopology.glb');
  // The copy gives the loader a buffer that starts at the file's first byte; Node may keep the
  // bytes it read inside a larger buffer.
  const { scene } = await new GLTFLoader().parseAsync(new Uint8Array(bytes).buffer, '');
  return readFigureModel(scene);
}

const rigOf = (controls: CharacterRig['controls']): CharacterRig => ({
  rigType: 'ue4-mannequin',
  posePresetId: '',
  controls,
});

const boxOf = (shape: ReturnType<typeof figureShape>) =>
  new Box3().setFromBufferAttribute(shape.geometry.getAttribute('position') as never);

test('every build stands on the ground in every pose, and has its height', async () => {
  const model = await openModel();
  for (const { id: bodyType } of bodyTypes) {
    for (const { id, controls } of posePresets) {
      const shape = figureShape(model, { bodyType, characterRig: rigOf(controls) });
      const { min, max } = boxOf(shape);
      // The lowest point is moved to 0, so the highest one is the whole height, and the name
      // floats 0.18 above it.
      expect(min.y).toBeCloseTo(0);
      expect(shape.labelY).toBeCloseTo(max.y + 0.18);
      // Other poses may lower the head, so only the standing one is held against the nominal
      // height.
      if (id === 'stand') expect(Math.abs(shape.labelY - nominalFigureHeight(bodyType))).toBeLessThan(0.06);
      if (id === 'lie') expect(max.y).toBeLessThan(0.6);
    }
  }
});

test('a pose leaves nothing behind, and both figures turn their joints the same way', async () => {
  const model = await openModel();
  const pose = (controls: CharacterRig['controls']) =>
    boxOf(figureShape(model, { bodyType: 'mannequin', characterRig: rigOf(controls) }));
  // The tiny turn gives this pose its own cache key, while a turn of 0 would be left out of the
  // key. The second value, 2e-9, forces a new bake after the strong pose instead of a cached
  // answer. Both turns are too small to show in 32-bit positions, so the boxes must match exactly.
  const before = pose({ 'head.yaw': 1e-9 });
  // The answer isn't needed; the call leaves the shared skeleton bent and raised.
  pose({ 'leftHip.pitch': 60, 'body.offsetY': 0.3 });
  expect(pose({ 'head.yaw': 2e-9 }).max.toArray()).toEqual(before.max.toArray());

  // Each row names the side of the box that the limb must push outwards: a bent knee goes towards
  // −z, a bent elbow or raised thigh towards +z, and the left arm towards −x.
  for (const [controls, axis, end] of [
    [{ 'leftKnee.bend': 80 }, 'z', 'min'],
    [{ 'rightElbow.bend': 80 }, 'z', 'max'],
    [{ 'leftShoulder.spread': -80 }, 'x', 'min'],
    [{ 'rightHip.pitch': 60 }, 'z', 'max'],
  ] as const) {
    // Measures distance from the origin, so one rule fits both ends: a min.z going from −0.2 to
    // −0.5 counts as 0.3 further.
    const further = (rest: Box3, posed: Box3) => Math.abs(posed[end][axis]) - Math.abs(rest[end][axis]);
    expect(further(before, pose(controls))).toBeGreaterThan(0.1);
    const build = (own: CharacterRig['controls']) =>
      new Box3().setFromObject(buildProceduralFigure('mannequin', own));
    // The primitive figure has its own proportions, so it is compared with its own rest pose.
    expect(further(build({}), build(controls))).toBeGreaterThan(0.1);
  }
});

test('every prop that is offered has its file and its picture, stands on the ground and is of a believable size', async () => {
  const catalog = buildPropCatalog();
  // Adding or removing a prop means changing this number too.
  expect(catalog.length).toBe(24);
  for (const { url, thumbUrl } of catalog) {
    const root = new FBXLoader().parse(new Uint8Array(await shipped(url)).buffer, '');
    const box = new Box3().setFromObject(root);
    const largest = Math.max(...box.getSize(new Vector3()).toArray());
    // One decimal place allows a gap of just under 0.05 to the ground.
    expect(box.min.y).toBeCloseTo(0, 1);
    expect(largest).toBeGreaterThan(0.2);
    expect(largest).toBeLessThan(5);
    expect((await shipped(thumbUrl ?? '')).length).toBeGreaterThan(100);
  }
});

test('an imported model becomes two units large and stands on the ground', () => {
  const box = new Box3(new Vector3(-50, 20, 0), new Vector3(50, 220, 40));
  // The longest side is 200, so the scale is 2 / 200 = 0.01. The bottom at 20 then moves down by
  // 0.2, and so does the depth's centre, also at 20. closeTo accepts −0, which toEqual tells apart
  // from 0.
  expect(normaliseModelPlacement(box)).toEqual({ position: [expect.closeTo(0), -0.2, -0.2], scale: 0.01 });
  // A new Box3 is empty, with infinite bounds, and must not lead to an infinite or NaN placement.
  expect(normaliseModelPlacement(new Box3())).toEqual({ position: [0, 0, 0], scale: 1 });
});

test.each([
  [1920, 1080, 2160, 1080],
  [4000, 3000, 4096, 2048],
  [1000, 1000, 2048, 1024],
  [3001, 1000, 3002, 1501],
])('a picture of %i × %i becomes a backdrop of %i × %i', (width, height, ...size) => {
  // Relies on the answer listing its width before its height.
  expect(Object.values(panoramaCanvasSize(width, height))).toEqual(size);
  expect(isEquirectangular(width, height)).toBe(false);
});

test('a backdrop is cut at its calmest column, and its edges meet', () => {
  const [width, height] = [256, 128];
  const pixels = new Uint8ClampedArray(width * height * 4);
  for (let at = 0; at < width * height; at++) {
    const x = at % width;
    // Rough everywhere but between 99 and 100.
    const grey = x === 100 ? ((99 * 37) % 200) + 20 : ((x * 37) % 200) + 20;
    pixels.set([grey, grey, grey, 255], at * 4);
  }
  // Neighbouring columns differ by 37 or 163 grey levels, but column 100 repeats column 99's grey
  // of 83. The seam is the column right of the cut, which then becomes the first one: 100 × 4 =
  // index 400.
  expect(findSeam(pixels, width, height)).toBe(100);
  expect(shiftPanoramaSeam(pixels, width, height)[0]).toBe(pixels[400]);
  const blended = blendPanoramaEdges(pixels, width, height);
  const at = (x: number, y: number) => blended[(y * width + x) * 4];
  expect(at(0, 64)).toBe(at(width - 1, 64));
  // The top row of a sphere's picture is a single point, the pole, so all its columns must share
  // one grey.
  expect(new Set(Array.from({ length: width }, (_, x) => at(x, 0))).size).toBe(1);
});

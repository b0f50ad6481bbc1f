/*
 * Compares a model read through the worker with the same text parsed directly, as the way through
 * JSON and buffers must lose nothing. One case has two objects and a change of material, the other
 * has vertices without faces, which become points.
 */
import { type Mesh, Points } from 'three';
import { OBJLoader } from 'three/examples/jsm/loaders/OBJLoader.js';
import { expect, test } from 'vitest';
import { readObjModel } from './readObjModel';

test.each([
  ['o roof\nv 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl red\nf 1 2 3\nusemtl blue\nf 3 2 1\no wall\nf 2 3 1'],
  ['v 0 0 0\nv 1 0 0'],
])('a model is what it would be if the page had read it: %j', async text => {
  const [read, expected] = [await readObjModel(new Blob([text])), new OBJLoader().parse(text)];
  const describe = (root: typeof read) =>
    (root.children as Mesh[]).map(({ name, type, geometry, material }) => {
      const { attributes, groups } = geometry;
      const materials = [material].flat().map(({ type, name }) => [type, name]);
      return { name, type, groups, materials, points: [...(attributes.position?.array ?? [])] };
    });
  expect(describe(read)).toEqual(describe(expected));
  // Two empty models would be equal as well, so there has to be something to compare.
  expect(read.children).not.toHaveLength(0);
  expect(read.children[0] instanceof Points).toBe(!text.includes('f '));
});

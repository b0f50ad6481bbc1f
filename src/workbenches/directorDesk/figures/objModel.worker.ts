/*
 * Parses an OBJ file away from the page and answers with a tree and, in the order of the root's
 * children, their geometry. `readObjModel` joins the two again by index.
 */
import { BufferGeometry, type Mesh } from 'three';
import { OBJLoader } from 'three/examples/jsm/loaders/OBJLoader.js';
import { answerWorkerJobs } from '@/common/workerJob';
import type { ObjModel } from './readObjModel';

answerWorkerJobs<Blob, ObjModel>(async file => {
  const root = new OBJLoader().parse(await file.text());
  const parts = (root.children as Mesh[]).map(child => {
    const { attributes, groups } = child.geometry;
    // The geometry is passed as buffers: writing it as text would take longer than reading the file.
    child.geometry = new BufferGeometry();
    return {
      groups,
      attributes: Object.entries(attributes).map(([name, { array, itemSize }]) => ({
        name,
        itemSize,
        array: array as Float32Array<ArrayBuffer>,
      })),
    };
  });
  const transfer = parts.flatMap(({ attributes }) => attributes.map(({ array }) => array.buffer));
  // The tree is written after the geometries were swapped for empty ones, so it holds no vertices.
  return { result: { tree: root.toJSON(), parts }, transfer };
});

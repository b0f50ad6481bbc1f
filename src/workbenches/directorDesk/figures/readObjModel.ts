import { BufferAttribute, type GeometryGroup, type Mesh, type Object3D, ObjectLoader } from 'three';
import { runWorkerJob } from '@/common/workerJob';

interface ModelPart {
  attributes: { name: string; itemSize: number; array: Float32Array<ArrayBuffer> }[];
  groups: GeometryGroup[];
}

/** The worker's answer. */
export interface ObjModel {
  /** The model's objects and materials in the JSON format of three.js. */
  tree: unknown;
  /** The geometry of each object. */
  parts: ModelPart[];
}

const startWorker = () => new Worker(new URL('./objModel.worker.ts', import.meta.url), { type: 'module' });

/** Reads an OBJ file in a worker, since a large one would block the page for most of a minute. */
export async function readObjModel(file: Blob): Promise<Object3D> {
  const { tree, parts } = await runWorkerJob<Blob, ObjModel>(startWorker, file);
  const root = new ObjectLoader().parse(tree);
  for (const [index, { attributes, groups }] of parts.entries()) {
    const { geometry } = root.children[index] as Mesh;
    for (const { name, array, itemSize } of attributes)
      geometry.setAttribute(name, new BufferAttribute(array, itemSize));
    geometry.groups = groups;
  }
  return root;
}

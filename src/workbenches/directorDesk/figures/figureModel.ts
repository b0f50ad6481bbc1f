import { type Material, Mesh, type Object3D } from 'three';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { type RestPose, readRestPose } from './riggedFigure';

export interface FigureModel {
  root: Object3D;
  rest: RestPose;
  /** The fewer triangles of the first mesh for a crowd. They use the same vertices. */
  crowd?: { index: readonly number[]; insteadOf: number };
}

/** Reads the figure's model from its loaded file. */
export function readFigureModel(root: Object3D): FigureModel {
  const meshes: Mesh[] = [];
  root.traverse(object => {
    if (object instanceof Mesh) meshes.push(object);
  });
  const crowd = meshes.find(({ material }) => (material as Material).name === 'crowd');
  crowd?.removeFromParent();
  const { index: whole } = meshes[0]?.geometry ?? {};
  const { index } = crowd?.geometry ?? {};
  return {
    root,
    rest: readRestPose(root),
    ...(whole && index && { crowd: { index: [...index.array], insteadOf: whole.count } }),
  };
}

let loading: Promise<FigureModel | undefined> | undefined;

/** Loads the rigged figure, once. Nothing when that fails: then figures are put together from primitives. */
export function loadFigureModel(): Promise<FigureModel | undefined> {
  loading ??= new GLTFLoader().loadAsync('/models/ue-mannequin-retopology.glb').then(
    ({ scene }) => readFigureModel(scene),
    () => undefined,
  );
  return loading;
}

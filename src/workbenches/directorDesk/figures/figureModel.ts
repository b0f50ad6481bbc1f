import { type Material, Mesh, type Object3D } from 'three';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { type RestPose, readRestPose } from './riggedFigure';

export interface FigureModel {
  root: Object3D;
  rest: RestPose;
  /** The triangles that the first mesh has in a crowd, between the same corners. */
  crowd?: { index: readonly number[]; insteadOf: number };
}

/** Makes a model of what the figure's file holds. */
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

/** The rigged figure's file, read once. Without it, figures are put together from primitives. */
export function loadFigureModel(): Promise<FigureModel | undefined> {
  loading ??= new GLTFLoader().loadAsync('/models/ue-mannequin-retopology.glb').then(
    ({ scene }) => readFigureModel(scene),
    () => undefined,
  );
  return loading;
}

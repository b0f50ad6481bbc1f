import type { Object3D } from 'three';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { type RestPose, readRestPose } from './riggedFigure';

export interface FigureModel {
  root: Object3D;
  rest: RestPose;
}

let loading: Promise<FigureModel | undefined> | undefined;

/** The rigged figure's file, read once. Without it, figures are put together from primitives. */
export function loadFigureModel(): Promise<FigureModel | undefined> {
  loading ??= new GLTFLoader().loadAsync('/models/ue-mannequin-retopology.glb').then(
    ({ scene }) => ({ root: scene, rest: readRestPose(scene) }),
    () => undefined,
  );
  return loading;
}

import { addVectors, mapAxes, subtractVectors } from '../document/vectors';
import type { CameraSnapshot, DirectorSceneSettings, Vec3 } from '../records';
import { turnByEuler } from './anchors';

/** The scene's root. It scales, turns and places all objects and cameras in the world. */
type SceneRoot = Pick<DirectorSceneSettings, 'position' | 'rotation' | 'scale'>;

const scaled = (point: Vec3, factor: number) => mapAxes(point, value => value * factor);

/** The inverse of `turnByEuler`. */
function turnBack(point: Vec3, [a, b, c]: Vec3): Vec3 {
  const aboutX = turnByEuler(point, [-a, 0, 0]);
  const aboutY = turnByEuler(aboutX, [0, -b, 0]);
  return turnByEuler(aboutY, [0, 0, -c]);
}

export const pointToWorld = (point: Vec3, { position, rotation, scale }: SceneRoot): Vec3 =>
  addVectors(position, turnByEuler(scaled(point, scale), rotation));

export const pointToScene = (point: Vec3, { position, rotation, scale }: SceneRoot): Vec3 =>
  scaled(turnBack(subtractVectors(point, position), rotation), 1 / scale);

const mapView = (view: CameraSnapshot, change: (point: Vec3) => Vec3): CameraSnapshot => ({
  ...view,
  position: change(view.position),
  target: change(view.target),
});

/** Converts a view from scene coordinates to world coordinates. */
export const viewToWorld = (view: CameraSnapshot, root: SceneRoot) =>
  mapView(view, point => pointToWorld(point, root));

/** Converts a view from world coordinates to scene coordinates. */
export const viewToScene = (view: CameraSnapshot, root: SceneRoot) =>
  mapView(view, point => pointToScene(point, root));

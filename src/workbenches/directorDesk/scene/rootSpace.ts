import { addVectors, mapAxes, subtractVectors } from '../document/vectors';
import type { CameraSnapshot, DirectorSceneSettings, Vec3 } from '../records';
import { turnAboutAxes, turnByEuler } from './anchors';

/** The scene's root. It scales, turns and places all objects and cameras in the world. */
type SceneRoot = Pick<DirectorSceneSettings, 'position' | 'rotation' | 'scale'>;

const scaled = (point: Vec3, factor: number) => mapAxes(point, value => value * factor);

export const pointToWorld = (point: Vec3, { position, rotation, scale }: SceneRoot): Vec3 =>
  addVectors(position, turnByEuler(scaled(point, scale), rotation));

export const pointToScene = (point: Vec3, { position, rotation, scale }: SceneRoot): Vec3 =>
  scaled(turnAboutAxes(subtractVectors(point, position), scaled(rotation, -1)), 1 / scale);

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

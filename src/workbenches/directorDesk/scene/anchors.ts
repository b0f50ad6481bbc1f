import { mapList } from '@/canvas/model/lists';
import { addVectors, mapAxes, roundVector } from '../document/vectors';
import type { DirectorCamera, DirectorObject, GeometryType, Vec3 } from '../records';
import { nominalFigureHeight } from './rig';

const primitiveHeights: Record<GeometryType, number> = {
  box: 0.5,
  sphere: 0.55,
  cylinder: 0.6,
  torus: 0.14,
  cone: 0.55,
  pyramid: 0.55,
};

function anchorHeight({ assetRefId, kind, bodyType, geometryType }: DirectorObject): number {
  if (assetRefId) return 1;
  if (kind === 'character') return nominalFigureHeight(bodyType) / 2;
  return (geometryType && primitiveHeights[geometryType]) ?? 1;
}

/** Turns a vector by Euler angles as the scene does: about z, then y, then x. */
export function turnByEuler([x, y, z]: Vec3, [a, b, c]: Vec3): Vec3 {
  const aboutZ: Vec3 = [x * Math.cos(c) - y * Math.sin(c), x * Math.sin(c) + y * Math.cos(c), z];
  const aboutY: Vec3 = [
    aboutZ[0] * Math.cos(b) + z * Math.sin(b),
    aboutZ[1],
    -aboutZ[0] * Math.sin(b) + z * Math.cos(b),
  ];
  return [
    aboutY[0],
    aboutY[1] * Math.cos(a) - aboutY[2] * Math.sin(a),
    aboutY[1] * Math.sin(a) + aboutY[2] * Math.cos(a),
  ];
}

/** Turns a vector about x, then y, then z. With the angles negated, it takes `turnByEuler` back. */
export const turnAboutAxes = (vector: Vec3, [a, b, c]: Vec3): Vec3 =>
  turnByEuler(turnByEuler(turnByEuler(vector, [a, 0, 0]), [0, b, 0]), [0, 0, c]);

/** The point of an object at which following cameras look. */
export function objectAnchorPoint(object: DirectorObject): Vec3 {
  const { position, rotation, scale } = object.transform;
  const anchor = mapAxes([0, anchorHeight(object), 0], (value, axis) => value * scale[axis]);
  return roundVector(addVectors(position, turnByEuler(anchor, rotation)));
}

/** Stops a camera from following its object. It goes on looking at the last point. */
export const standAlone = (camera: DirectorCamera): DirectorCamera => ({
  ...camera,
  targetMode: 'manual',
  targetObjectId: null,
});

/** Aims cameras anew that follow one of the changed objects. */
export function aimAt(cameras: DirectorCamera[], changed: readonly DirectorObject[]): DirectorCamera[] {
  return mapList(cameras, camera => {
    const followed = camera.targetMode === 'object' && changed.find(({ id }) => id === camera.targetObjectId);
    return followed ? { ...camera, target: objectAnchorPoint(followed) } : camera;
  });
}

/** Frees the cameras that followed one of the removed objects. */
export const freeCameras = (cameras: DirectorCamera[], goneIds: ReadonlySet<string>): DirectorCamera[] =>
  mapList(cameras, camera =>
    camera.targetObjectId && goneIds.has(camera.targetObjectId) ? standAlone(camera) : camera,
  );

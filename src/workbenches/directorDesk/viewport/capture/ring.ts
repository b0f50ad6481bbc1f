import { Spherical, Vector3 } from 'three';
import type { Vec3 } from '../../records';

/** The smallest angle to the vertical: from straight above or below, all views of a ring would be the same. */
const nearestPole = 0.35;
const defaultRadius = 6;

/**
 * The eye positions of a ring around a point. All have the height and distance of the present eye, which is the first.
 */
export function ringAround(center: Vec3, eye: Vec3, count: number): Vec3[] {
  const middle = new Vector3(...center);
  const offset = new Vector3(...eye).sub(middle);
  if (offset.lengthSq() === 0) offset.z = defaultRadius;
  const { radius, phi, theta } = new Spherical().setFromVector3(offset);
  const height = Math.min(Math.max(phi, nearestPole), Math.PI - nearestPole);
  return Array.from({ length: count }, (_, turn) =>
    new Vector3()
      .setFromSphericalCoords(radius, height, theta + (2 * Math.PI * turn) / count)
      .add(middle)
      .toArray(),
  );
}

import type { CameraSnapshot, DirectorCamera, Vec3 } from '../records';
import { addVectors, directionTo, mapAxes, roundVector, subtractVectors } from './vectors';

/** A camera's eye lies this far before its body. */
export const cameraEyeOffset = 1.82;

const eyeOffset = (from: Vec3, to: Vec3) => mapAxes(directionTo(from, to), value => value * cameraEyeOffset);

/** Where a camera's body stands that is to see this view. */
export const cameraBodyFromView = ({ position, target }: CameraSnapshot): Vec3 =>
  roundVector(subtractVectors(position, eyeOffset(position, target)));

/** What a camera sees. Its eye may lie behind what it is aimed at, and still looks ahead. */
export function viewOfCamera({ fov, transform, target }: DirectorCamera): CameraSnapshot {
  const body = transform.position;
  const eye = roundVector(addVectors(body, eyeOffset(body, target)));
  const isBehind = Math.hypot(...subtractVectors(target, body)) <= cameraEyeOffset;
  return { fov, position: eye, target: isBehind ? addVectors(eye, directionTo(body, target)) : target };
}

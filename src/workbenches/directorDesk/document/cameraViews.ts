import type { CameraSnapshot, DirectorCamera, Vec3 } from '../records';
import { addVectors, directionTo, mapAxes, roundVector, subtractVectors } from './vectors';

/** How far a camera's eye lies before its body. */
export const cameraEyeOffset = 1.82;

const eyeOffset = (from: Vec3, to: Vec3) => mapAxes(directionTo(from, to), value => value * cameraEyeOffset);

/** The position of a camera's body from which its eye sees this view. */
export const cameraBodyFromView = ({ position, target }: CameraSnapshot): Vec3 =>
  roundVector(subtractVectors(position, eyeOffset(position, target)));

/** The view of a camera. Its target may be nearer than the eye; the camera still looks ahead. */
export function viewOfCamera({ fov, transform, target }: DirectorCamera): CameraSnapshot {
  const body = transform.position;
  const eye = roundVector(addVectors(body, eyeOffset(body, target)));
  const isBehind = Math.hypot(...subtractVectors(target, body)) <= cameraEyeOffset;
  return { fov, position: eye, target: isBehind ? addVectors(eye, directionTo(body, target)) : target };
}

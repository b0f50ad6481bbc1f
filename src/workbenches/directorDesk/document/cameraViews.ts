import type { CameraSnapshot, DirectorCamera, Vec3 } from '../records';
import { addVectors, directionTo, mapAxes, roundVector, subtractVectors } from './vectors';

/** A camera's eye lies this far before its body. */
export const cameraEyeOffset = 1.82;

const eyeOffset = (from: Vec3, to: Vec3) => mapAxes(directionTo(from, to), value => value * cameraEyeOffset);

/** Where a camera's body stands that is to see this view. */
export const cameraBodyFromView = ({ position, target }: CameraSnapshot): Vec3 =>
  roundVector(subtractVectors(position, eyeOffset(position, target)));

/** The point that a camera looks from. */
export const cameraEye = ({
  transform: { position },
  target,
}: Pick<DirectorCamera, 'transform' | 'target'>) => addVectors(position, eyeOffset(position, target));

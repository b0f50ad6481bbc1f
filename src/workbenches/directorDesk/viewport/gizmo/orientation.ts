import { Matrix4, Quaternion, Vector3 } from 'three';
import { roundTo, roundVector } from '../../document/vectors';
import type { CameraSnapshot, Vec3 } from '../../records';

const center = 40;
const ringRadius = 25;
export const axisButtonSize = 15;

/** The direction of an axis as the viewer sees it: to the right, up, and towards him. */
function inView({ position, target }: CameraSnapshot, direction: Vec3): Vector3 {
  const eye = new Vector3(...position).sub(new Vector3(...target));
  if (eye.lengthSq() === 0) eye.z = 1;
  const turn = new Matrix4().lookAt(eye, new Vector3(), new Vector3(0, 1, 0));
  return new Vector3(...direction).applyQuaternion(new Quaternion().setFromRotationMatrix(turn).invert());
}

/** The place of an axis' button in the widget. Buttons that point to the viewer cover the others. */
export function axisButtonPlacement(view: CameraSnapshot, direction: Vec3) {
  const { x, y, z } = inView(view, direction);
  return {
    left: roundTo(center + ringRadius * x - axisButtonSize / 2, 3),
    top: roundTo(center - ringRadius * y - axisButtonSize / 2, 3),
    zIndex: Math.round(100 * (z + 1)),
  };
}

/** Turns a view straight along an axis. The point that it looks at and its distance stay. */
export function snapToAxis(view: CameraSnapshot, direction: Vec3): CameraSnapshot {
  const target = new Vector3(...view.target);
  const distance = Math.max(target.distanceTo(new Vector3(...view.position)), 0.000001);
  const position = new Vector3(...direction).normalize().multiplyScalar(distance).add(target);
  return { ...view, position: roundVector(position.toArray()) };
}

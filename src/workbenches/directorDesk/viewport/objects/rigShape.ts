import { Euler, Matrix4, Quaternion, Vector3 } from 'three';
import { cameraEyeOffset } from '../../document/cameraViews';
import type { Vec3 } from '../../records';

/** A camera's body as lines, looking along +Z. */

const box = { center: [0, 0, -0.182], size: [0.14, 0.14, 0.35] } as const;
const reelRadius = 0.0735;
const reelParts = 32;

type Line = readonly (readonly [x: number, y: number, z: number])[];

/** The outline of an upright rectangle. */
const rectangle = (x: number, y: number, z: number): Line => [
  [-x, -y, z],
  [x, -y, z],
  [x, y, z],
  [-x, y, z],
  [-x, -y, z],
];

const joins = (from: Line, to: Line): Line[] =>
  from.slice(1).map((corner, at) => [corner, to[at + 1] ?? corner]);

function bodyLines(): Line[] {
  const [x, y, z] = box.size.map(side => side / 2) as Vec3;
  const [back, front] = [rectangle(x, y, box.center[2] - z), rectangle(x, y, box.center[2] + z)];
  return [back, front, ...joins(back, front)];
}

function lensLines(): Line[] {
  const [inner, outer] = [rectangle(0.035, 0.035, -0.007), rectangle(0.0875, 0.07, 0.07)];
  return [inner, outer, ...joins(inner, outer)];
}

const reel = (z: number): Line =>
  Array.from({ length: reelParts + 1 }, (_, part) => {
    const angle = (part / reelParts) * 2 * Math.PI;
    return [0, 0.154 + reelRadius * Math.cos(angle), z + reelRadius * Math.sin(angle)];
  });

/** The outline of the camera's frame, at the place of its eye. */
function viewfinderLines(): Line[] {
  const frame = rectangle(0.56, 0.315, cameraEyeOffset);
  return [frame, ...frame.slice(1).map((corner): Line => [[0, 0, 0.07], corner])];
}

/** The rig's lines as pairs of points. */
export const rigSegments = new Float32Array(
  [...bodyLines(), ...lensLines(), reel(-0.273), reel(-0.119), ...viewfinderLines()].flatMap(line =>
    line.slice(1).flatMap((point, at) => [...(line[at] ?? point), ...point]),
  ),
);

/** The box in which a press hits the camera: the body, the lens and the reels, with a margin. */
export const rigHitBox = { position: [0, 0.07875, -0.1435], size: [0.295, 0.4175, 0.547] } as const;

export const rigLabelHeight = 0.4075;

/** The orientation of a camera that looks at its target, never tilted to a side. */
export function rigOrientation(position: Vec3, target: Vec3): Quaternion {
  const forward = new Vector3(...target).sub(new Vector3(...position));
  if (forward.lengthSq() === 0) return new Quaternion();
  forward.normalize();
  // Straight down or up, the picture's top is the one that the director's view has there.
  const up = Math.abs(forward.y) > 0.999 ? new Vector3(0, 0, Math.sign(forward.y)) : new Vector3(0, 1, 0);
  const side = up.cross(forward).normalize();
  const basis = new Matrix4().makeBasis(side, forward.clone().cross(side), forward);
  return new Quaternion().setFromRotationMatrix(basis);
}

export function rigRotation(position: Vec3, target: Vec3): Vec3 {
  const { x, y, z } = new Euler().setFromQuaternion(rigOrientation(position, target));
  return [x, y, z];
}

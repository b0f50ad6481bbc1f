import type { DirectorTransform, Vec3 } from '../records';

export const roundTo = (value: number, places: number) => {
  const factor = 10 ** places;
  // Adding 0 turns −0 into 0, which would otherwise stay in the scene's text.
  return Math.round(value * factor) / factor + 0;
};

export const roundVector = (vector: readonly number[], places = 6) =>
  vector.map(value => roundTo(value, places)) as Vec3;

export const mapAxes = (vector: Vec3, change: (value: number, axis: 0 | 1 | 2) => number): Vec3 => [
  change(vector[0], 0),
  change(vector[1], 1),
  change(vector[2], 2),
];

export const addVectors = (a: Vec3, b: Vec3) => mapAxes(a, (value, axis) => value + b[axis]);
export const subtractVectors = (a: Vec3, b: Vec3) => mapAxes(a, (value, axis) => value - b[axis]);

const turn = 2 * Math.PI;
/** The same angle, at most half a turn. */
const withinTurn = (angle: number) => angle - turn * Math.round(angle / turn);

/**
 * A rotation can be written as two sets of three angles. Answers the set nearer to the last one, so that the fields'
 * numbers don't jump.
 */
export function nearestAngles(angles: Vec3, last: Vec3): Vec3 {
  const [x, y, z] = angles;
  const forms: Vec3[] = [angles, [x + Math.PI, Math.PI - y, z + Math.PI]];
  const wayTo = (form: Vec3) => Math.hypot(...subtractVectors(form, last).map(withinTurn));
  const [near = angles] = forms.sort((a, b) => wayTo(a) - wayTo(b));
  return mapAxes(near, withinTurn);
}

/** The direction from one point to another, one unit long. */
export function directionTo(from: Vec3, to: Vec3): Vec3 {
  const way = subtractVectors(to, from);
  const length = Math.hypot(...way);
  return length > 0 ? mapAxes(way, value => value / length) : [0, 0, -1];
}

export const transformAt = (position: Vec3): DirectorTransform => ({
  position,
  rotation: [0, 0, 0],
  scale: [1, 1, 1],
});

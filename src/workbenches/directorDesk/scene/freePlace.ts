import { roundVector } from '../document/vectors';
import { type DirectorObject, isCameraObject, isCharacter, type Vec3 } from '../records';

/** The ground that an object takes. */
interface Footprint {
  width: number;
  depth: number;
}

export const figureSize = 1;
/** Imported models are made two units large. */
export const modelSize = 2;
export const primitiveSize = 1.2;
/** A larger object is a floor or a room, in which others may stand. */
const largest = 4;
/** The gap between two objects. */
const gap = 0.25;

const sizeOf = (object: DirectorObject) => {
  if (object.assetRefId) return modelSize;
  return isCharacter(object) ? figureSize : primitiveSize;
};

function footprintOf(object: DirectorObject): Footprint {
  const [x, , z] = object.transform.scale;
  const size = sizeOf(object);
  return { width: size * Math.abs(x), depth: size * Math.abs(z) };
}

/**
 * The columns of a row, in the order in which they are tried. Each row is shifted to the gaps of the one before it,
 * where its objects can be seen.
 */
const columns = [0, -1, 1, -2, 2];
const shiftOf = (row: number) => (row % 2) / 2;

/** The first free place near a point: beside the objects there, or else behind them. A crowd only goes behind. */
export function freePlace(
  objects: readonly DirectorObject[],
  [nearX, , nearZ]: Vec3,
  { width, depth }: Footprint,
  { isCrowd = false } = {},
): Vec3 {
  const taken = objects
    .filter(object => !isCameraObject(object))
    .map(object => ({ ...footprintOf(object), position: object.transform.position }))
    .filter(other => Math.max(other.width, other.depth) <= largest);
  const isFree = (x: number, z: number) =>
    taken.every(
      ({ position, ...other }) =>
        Math.abs(position[0] - x) >= (width + other.width) / 2 ||
        Math.abs(position[2] - z) >= (depth + other.depth) / 2,
    );
  const step = isCrowd ? gap : depth + gap;
  for (let row = 0; ; row += 1) {
    const z = nearZ - row * step;
    const places = isCrowd ? [0] : columns.map(column => (column + shiftOf(row)) * (width + gap));
    const x = places.find(way => isFree(nearX + way, z));
    if (x !== undefined) return roundVector([nearX + x, 0, z], 4);
  }
}

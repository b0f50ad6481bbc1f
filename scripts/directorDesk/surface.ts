import { type Matrix4, Vector3 } from 'three';
// @ts-expect-error three ships it without types.
import { MeshoptSimplifier } from 'three/examples/jsm/libs/meshopt_simplifier.module.js';

/** A cone with round ends, in the frame of the limb that it belongs to. */
export interface Blob {
  bone: string;
  /** Leads from the limb's frame to the model's. */
  frame: Matrix4;
  from: Vector3;
  to: Vector3;
  radii: [from: number, to: number];
  /** Below 1 it is flat along that axis. */
  stretch?: [x: number, y: number, z: number];
  /** How far the blob melts into others that it touches. */
  melt?: number;
}

export interface Surface {
  positions: Float32Array;
  normals: Float32Array;
  indices: Uint32Array;
}

type Field = (x: number, y: number, z: number) => number;

/** How far a point is from one blob's skin: below 0 inside. */
export function distanceTo(blob: Blob): Field {
  const m = blob.frame.clone().invert().elements;
  const [sx, sy, sz] = blob.stretch ?? [1, 1, 1];
  const scale = Math.min(sx, sy, sz);
  const a = blob.from.clone().divide(new Vector3(sx, sy, sz));
  const axis = blob.to
    .clone()
    .divide(new Vector3(sx, sy, sz))
    .sub(a);
  const length = axis.lengthSq() || 1;
  const [ra, rb] = blob.radii;
  return (x, y, z) => {
    const px = (m[0] * x + m[4] * y + m[8] * z + m[12]) / sx - a.x;
    const py = (m[1] * x + m[5] * y + m[9] * z + m[13]) / sy - a.y;
    const pz = (m[2] * x + m[6] * y + m[10] * z + m[14]) / sz - a.z;
    const t = Math.min(1, Math.max(0, (px * axis.x + py * axis.y + pz * axis.z) / length));
    return (Math.hypot(px - axis.x * t, py - axis.y * t, pz - axis.z * t) - ra - (rb - ra) * t) * scale;
  };
}

/** One skin around all blobs, soft where they meet. */
export function blend(blobs: readonly Blob[]): Field {
  const parts = blobs.map(blob => ({ distance: distanceTo(blob), melt: blob.melt ?? 0.03 }));
  return (x, y, z) => {
    let near = 1;
    for (const { distance, melt } of parts) {
      const next = distance(x, y, z);
      const h = Math.max(melt - Math.abs(near - next), 0) / melt;
      near = Math.min(near, next) - h * h * melt * 0.25;
    }
    return near;
  };
}

export function normalAt(field: Field, at: Vector3, step = 0.002): Vector3 {
  return new Vector3(
    field(at.x + step, at.y, at.z) - field(at.x - step, at.y, at.z),
    field(at.x, at.y + step, at.z) - field(at.x, at.y - step, at.z),
    field(at.x, at.y, at.z + step) - field(at.x, at.y, at.z - step),
  ).normalize();
}

/** Moves a point onto the skin. */
function ontoSkin(field: Field, at: Vector3): Vector3 {
  for (let round = 0; round < 6; round++) {
    at.addScaledVector(normalAt(field, at), -field(at.x, at.y, at.z));
  }
  return at;
}

/** The skin as triangles, by surface nets: one corner for each cell that the skin passes through. */
export function meshOf(field: Field, from: Vector3, to: Vector3, cell: number): Surface {
  const [nx, ny, nz] = to.clone().sub(from).divideScalar(cell).ceil().addScalar(1).toArray();
  const at = (i: number, j: number, k: number) => (k * ny + j) * nx + i;
  const values = new Float32Array(nx * ny * nz);
  for (let k = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0; i < nx; i++)
        values[at(i, j, k)] = field(from.x + i * cell, from.y + j * cell, from.z + k * cell);

  const isInside = (place: number) => (values[place] as number) < 0;

  const corners = new Map<number, number>();
  const points: Vector3[] = [];
  for (let k = 0; k < nz - 1; k++)
    for (let j = 0; j < ny - 1; j++)
      for (let i = 0; i < nx - 1; i++) {
        let inside = 0;
        for (let c = 0; c < 8; c++) {
          if (isInside(at(i + (c & 1), j + ((c >> 1) & 1), k + (c >> 2)))) inside++;
        }
        if (inside === 0 || inside === 8) continue;
        corners.set(at(i, j, k), points.length);
        points.push(ontoSkin(field, new Vector3(i + 0.5, j + 0.5, k + 0.5).multiplyScalar(cell).add(from)));
      }

  const indices: number[] = [];
  const [x, y, z] = [at(1, 0, 0), at(0, 1, 0), at(0, 0, 1)];
  /** Each direction along the grid, with the two across it. */
  const edges = [
    [x, y, z],
    [y, z, x],
    [z, x, y],
  ] as const;
  for (let k = 1; k < nz - 1; k++)
    for (let j = 1; j < ny - 1; j++)
      for (let i = 1; i < nx - 1; i++) {
        const here = at(i, j, k);
        for (const [step, u, v] of edges) {
          if (isInside(here) === isInside(here + step)) continue;
          const corner = (cellAt: number) => corners.get(cellAt) as number;
          const [a, b, c, d] = [corner(here), corner(here - u), corner(here - u - v), corner(here - v)];
          indices.push(...(isInside(here) ? [a, b, c, a, c, d] : [d, c, b, d, b, a]));
        }
      }

  return {
    positions: new Float32Array(points.flatMap(point => point.toArray())),
    normals: new Float32Array(points.flatMap(point => normalAt(field, point).toArray())),
    indices: new Uint32Array(indices),
  };
}

/** The triangles that are left when only about `count` may be; their corners stay where they were. */
export async function simplify(
  { positions, normals, indices }: Surface,
  count: number,
): Promise<Uint32Array> {
  await MeshoptSimplifier.ready;
  const [left] = MeshoptSimplifier.simplifyWithAttributes(
    indices,
    positions,
    3,
    normals,
    3,
    [0.45, 0.45, 0.45],
    null,
    count * 3,
    1,
  );
  return left;
}

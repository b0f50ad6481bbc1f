/*
 * Paints coloured meshes into a small WebP picture in plain code. Each triangle is projected in
 * parallel onto a tilted camera's axes and lit by one sun. The bounds of all projected corners
 * then set the scale, a depth buffer settles which surface shows, and sharp shrinks the canvas. An
 * empty list of parts gives a fully transparent picture.
 */
import sharp from 'sharp';
import { Color, Vector3 } from 'three';
import type { FbxPart } from './writeFbx';

const side = 160;
/**
 * The canvas is three times as large as the result, 480 pixels against 160, so that shrinking it
 * smooths the jagged edges.
 */
const detail = 3;

/** A small picture of a prop, seen from the front, the right and above. */
export async function drawThumbnail(parts: readonly FbxPart[]): Promise<Buffer> {
  const size = side * detail;
  // Looks into the scene, toward −X, −Y and −Z, so a smaller depth along it is nearer.
  const forward = new Vector3(-0.55, -0.42, -0.9).normalize();
  const right = new Vector3().crossVectors(forward, new Vector3(0, 1, 0)).normalize();
  const up = new Vector3().crossVectors(right, forward);
  const sun = new Vector3(0.25, 0.85, 0.6).normalize();

  const triangles = parts.flatMap(({ colour, geometry }) => {
    const { array } = (geometry.index ? geometry.toNonIndexed() : geometry).getAttribute('position');
    const seen: { corners: [Vector3, Vector3, Vector3]; colour: Color }[] = [];
    for (let at = 0; at < array.length; at += 9) {
      const [a, b, c] = [0, 3, 6].map(corner => new Vector3().fromArray(array, at + corner)) as [
        Vector3,
        Vector3,
        Vector3,
      ];
      const normal = b.clone().sub(a).cross(c.clone().sub(a)).normalize();
      // Faces turned away from the sun keep 0.42; one that faces it squarely gets 1.17.
      const light = 0.42 + 0.75 * Math.max(0, normal.dot(sun));
      const corners = [a, b, c].map(
        point => new Vector3(point.dot(right), point.dot(up), point.dot(forward)),
      ) as [Vector3, Vector3, Vector3];
      seen.push({ corners, colour: new Color(colour).multiplyScalar(light) });
    }
    return seen;
  });

  const points = triangles.flatMap(({ corners }) => corners);
  const left = Math.min(...points.map(({ x }) => x));
  const far = Math.max(...points.map(({ x }) => x));
  const [low, high] = [Math.min(...points.map(({ y }) => y)), Math.max(...points.map(({ y }) => y))];
  // The longer side fills 84% of the canvas, about 403 of 480 pixels; the margin keeps the pixel
  // loops inside the arrays.
  const scale = (size * 0.84) / Math.max(far - left, high - low);
  const pixels = new Uint8ClampedArray(size * size * 4);
  const depths = new Float32Array(size * size).fill(Number.POSITIVE_INFINITY);

  for (const { corners, colour } of triangles) {
    const [a, b, c] = corners.map(
      ({ x, y, z }) =>
        new Vector3(size / 2 + (x - (left + far) / 2) * scale, size / 2 - (y - (low + high) / 2) * scale, z),
    ) as [Vector3, Vector3, Vector3];
    // Twice the signed area. u and v are divided by it, so its sign cancels and both windings are
    // drawn.
    const area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (Math.abs(area) < 1e-6) continue;
    const rgb = colour.getHex();
    for (let y = Math.floor(Math.min(a.y, b.y, c.y)); y <= Math.max(a.y, b.y, c.y); y++) {
      for (let x = Math.floor(Math.min(a.x, b.x, c.x)); x <= Math.max(a.x, b.x, c.x); x++) {
        const u = ((b.x - x) * (c.y - y) - (b.y - y) * (c.x - x)) / area;
        const v = ((c.x - x) * (a.y - y) - (c.y - y) * (a.x - x)) / area;
        if (u < 0 || v < 0 || u + v > 1) continue;
        const depth = u * a.z + v * b.z + (1 - u - v) * c.z;
        const at = y * size + x;
        if (depth >= (depths[at] ?? 0)) continue;
        depths[at] = depth;
        pixels.set([rgb >> 16, (rgb >> 8) & 255, rgb & 255, 255], at * 4);
      }
    }
  }
  return sharp(pixels, { raw: { width: size, height: size, channels: 4 } })
    .resize(side, side)
    .webp({ quality: 80 })
    .toBuffer();
}

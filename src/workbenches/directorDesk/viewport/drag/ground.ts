import { type PerspectiveCamera, Raycaster, Vector2, Vector3 } from 'three';
import type { Vec3 } from '../../records';

/** A press that travels no further than this, in pixels, is a click. */
export const dragThreshold = 4;

export const exceedsDragThreshold = (
  startX: number,
  startY: number,
  x: number,
  y: number,
  threshold = dragThreshold,
) => (x - startX) ** 2 + (y - startY) ** 2 > threshold ** 2;

interface Point3 {
  x: number;
  y: number;
  z: number;
}

/** The point at which a ray meets a level plane. Nothing when the ray runs along the plane, or away from it. */
export function intersectHorizontalPlane(
  origin: Point3,
  direction: Point3,
  height: number,
): [x: number, z: number] | null {
  if (Math.abs(direction.y) < 1e-12) return null;
  const way = (height - origin.y) / direction.y;
  return way < 0 ? null : [origin.x + way * direction.x, origin.z + way * direction.z];
}

/** The ray through a point of the screen: −1 to 1, from the left and from below. */
export function rayThrough(camera: PerspectiveCamera, x: number, y: number) {
  const raycaster = new Raycaster();
  raycaster.setFromCamera(new Vector2(x, y), camera);
  return raycaster.ray;
}

/** The slope of the view below which a pixel would move an object by metres. */
const flattest = 0.08;
const farthest = 200;

/**
 * Converts the pointer's movement into one over the ground. The object's foot follows the pointer, on a plane at the
 * foot's height. If the grabbed point did, an object taken at eye level would fly away. Answers nothing where the
 * pointer is on the sky.
 */
export function followPointer(
  camera: PerspectiveCamera,
  foot: Vec3,
  { width, height }: { width: number; height: number },
): (right: number, down: number) => Vec3 | undefined {
  const place = new Vector3(...foot);
  const { x, y } = place.clone().project(camera);
  const eye = camera.getWorldPosition(new Vector3());
  const away = place.clone().sub(eye);

  if (Math.abs(away.y) < flattest * away.length()) {
    // At eye level the plane is seen as a line, so the movement is estimated from the distance.
    const perPixel = (2 * away.length()) / ((camera.projectionMatrix.elements[5] ?? 1) * height);
    const forward = camera.getWorldDirection(new Vector3()).setY(0).normalize();
    return (right, down) => [
      foot[0] + perPixel * (-forward.z * right - forward.x * down),
      foot[1],
      foot[2] + perPixel * (forward.x * right - forward.z * down),
    ];
  }
  const limit = Math.max(farthest, 2 * away.length());
  return (right, down) => {
    const ray = rayThrough(camera, x + (2 * right) / width, y - (2 * down) / height);
    const hit = intersectHorizontalPlane(ray.origin, ray.direction, foot[1]);
    if (!hit || Math.hypot(hit[0] - eye.x, hit[1] - eye.z) > limit) return undefined;
    return [hit[0], foot[1], hit[1]];
  };
}

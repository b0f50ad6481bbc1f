import { Euler, Vector3 } from 'three';
import { roundVector, subtractVectors } from '../../document/vectors';
import type {
  DirectorCamera,
  DirectorDeskProject,
  DirectorTransform,
  TransformMode,
  Vec3,
} from '../../records';
import { standAlone } from '../../scene/anchors';
import { getCrowdAnchorTransform } from '../../scene/crowds';
import { director } from '../../store/director';
import { rigRotation } from './rigShape';

/** The thing that the handles move: an object, a crowd, or a camera. */
export interface HeldThing {
  /** The transform in scene coordinates. */
  transform: DirectorTransform;
  change(transform: DirectorTransform, mode: TransformMode): void;
}

const partOf = { translate: 'position', rotate: 'rotation', scale: 'scale' } as const;

/** The least distance of a camera to its target: without any, the camera would have no direction. */
const nearestTarget = 0.1;

function aimedBy(camera: DirectorCamera, { position, rotation }: DirectorTransform): Vec3 {
  const forward = new Vector3(0, 0, 1).applyEuler(new Euler(...rotation));
  const distance = Math.max(Math.hypot(...subtractVectors(position, camera.target)), nearestTarget);
  return roundVector(
    forward
      .multiplyScalar(distance)
      .add(new Vector3(...position))
      .toArray(),
  );
}

/**
 * Changes a camera. Turning it moves the point that it looks at. A camera that follows an object stops doing so when it
 * is turned.
 */
function changeCamera(camera: DirectorCamera, transform: DirectorTransform, mode: TransformMode): void {
  const isFollowing = camera.targetMode === 'object';
  const keepsTarget = mode === 'scale' || (isFollowing && mode === 'translate');
  const { targetMode, targetObjectId } = standAlone(camera);
  director.updateCamera(camera.id, {
    transform,
    ...(!keepsTarget && { target: aimedBy(camera, transform) }),
    ...(!keepsTarget && isFollowing && { targetMode, targetObjectId }),
  });
}

/** The selected thing for the handles. Nothing when it can't be moved, or isn't drawn. */
export function heldThing(
  desk: Pick<DirectorDeskProject, 'selectedCrowdId' | 'selectedObjectId' | 'viewMode' | 'project'>,
): HeldThing | undefined {
  const { selectedCrowdId: crowdId, selectedObjectId, viewMode } = desk;
  const { objects, cameras } = desk.project;
  if (crowdId) {
    const members = objects.filter(object => object.crowdId === crowdId);
    const transform = getCrowdAnchorTransform(objects, crowdId);
    if (!transform || members.some(({ locked }) => locked)) return undefined;
    return {
      transform,
      change: (next, mode) => director.updateCrowdTransform(crowdId, { [partOf[mode]]: next[partOf[mode]] }),
    };
  }
  const object = objects.find(({ id }) => id === selectedObjectId);
  if (!object || object.crowdId || object.locked || !object.visible) return undefined;
  const { id, transform, linkedCameraId } = object;
  if (object.kind !== 'camera') {
    return {
      transform,
      change: (next, mode) => director.updateObjectTransform(id, { [partOf[mode]]: next[partOf[mode]] }),
    };
  }
  const camera = cameras.find(other => other.id === linkedCameraId);
  if (!camera || viewMode === 'camera') return undefined;
  return {
    transform: { ...transform, rotation: rigRotation(transform.position, camera.target) },
    change: (next, mode) => changeCamera(camera, next, mode),
  };
}

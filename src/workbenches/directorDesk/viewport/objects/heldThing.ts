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

/** What the handles move: an object, a crowd, or a camera. */
export interface HeldThing {
  /** In the scene's own coordinates. */
  transform: DirectorTransform;
  change(transform: DirectorTransform, mode: TransformMode): void;
}

const partOf = { translate: 'position', rotate: 'rotation', scale: 'scale' } as const;

/** Nearer than this to its target, a camera would have no direction. */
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

/** Turning a camera swings the point that it looks at around it. One that follows an object does so until it is turned. */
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

/** The selected thing, as the handles hold it. Nothing when it can't be moved, or isn't drawn. */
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

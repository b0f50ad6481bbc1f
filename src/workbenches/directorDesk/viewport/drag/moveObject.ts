import { addVectors, mapAxes, subtractVectors } from '../../document/vectors';
import type { DirectorDeskProject, DirectorObject, Vec3 } from '../../records';
import { getCrowdAnchorTransform } from '../../scene/crowds';
import { pointToScene, pointToWorld } from '../../scene/rootSpace';
import { director } from '../../store/director';

/** Whether an object can't be moved: it is locked, or a member of its crowd is. */
export const isHeldStill = (object: DirectorObject, objects: readonly DirectorObject[]): boolean =>
  object.locked ||
  (object.crowdId !== undefined && objects.some(other => other.locked && other.crowdId === object.crowdId));

/**
 * Answers how to move an object. A member of a crowd moves the whole crowd, and a camera's body takes along the point
 * that the camera looks at.
 */
function moverOf({ objects, cameras }: DirectorDeskProject['project'], object: DirectorObject) {
  const { id, crowdId, linkedCameraId, transform } = object;
  const crowd = crowdId && getCrowdAnchorTransform(objects, crowdId);
  if (crowd) {
    return (way: Vec3) =>
      director.updateCrowdTransform(crowdId, { position: addVectors(crowd.position, way) });
  }
  const camera = cameras.find(other => other.id === linkedCameraId);
  if (camera) {
    return (way: Vec3) =>
      director.updateCamera(camera.id, {
        transform: { ...camera.transform, position: addVectors(camera.transform.position, way) },
        // A camera that follows an object keeps looking at that.
        ...(camera.targetMode === 'manual' && { target: addVectors(camera.target, way) }),
      });
  }
  return (way: Vec3) => director.updateObjectTransform(id, { position: addVectors(transform.position, way) });
}

/** Grabs an object. Answers the position of its foot in the world, and how to move that over the ground. */
export function holdObject({ project }: DirectorDeskProject, object: DirectorObject) {
  const start = object.transform.position;
  const move = moverOf(project, object);
  return {
    foot: pointToWorld(start, project.scene),
    moveTo(foot: Vec3) {
      const place = pointToScene(foot, project.scene);
      const snapped = project.scene.snapToGrid ? mapAxes(place, Math.round) : place;
      const [x, , z] = subtractVectors(snapped, start);
      move([x, 0, z]);
    },
  };
}

import { addVectors, mapAxes, subtractVectors } from '../../document/vectors';
import type { DirectorDeskProject, DirectorObject, Vec3 } from '../../records';
import { getCrowdAnchorTransform } from '../../scene/crowds';
import { pointToScene, pointToWorld } from '../../scene/rootSpace';
import { director } from '../../store/director';

/** A crowd stands still when one of its members is locked. */
export const isHeldStill = (object: DirectorObject, objects: readonly DirectorObject[]): boolean =>
  object.locked ||
  (object.crowdId !== undefined && objects.some(other => other.locked && other.crowdId === object.crowdId));

/** Moves the thing that an object belongs to by a way: its crowd; its camera with the point that it looks at; or itself. */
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
        // One that follows an object goes on looking at it.
        ...(camera.targetMode === 'manual' && { target: addVectors(camera.target, way) }),
      });
  }
  return (way: Vec3) => director.updateObjectTransform(id, { position: addVectors(transform.position, way) });
}

/** Takes hold of an object: where its foot is in the world, and how to put it elsewhere on the ground. */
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

import { addVectors, subtractVectors } from '../../document/vectors';
import { figureLabelHeight } from '../../figures/CharacterFigures';
import type { DirectorDeskProject, DirectorTransform, Vec3 } from '../../records';
import { turnByEuler } from '../../scene/anchors';
import { pointToWorld } from '../../scene/rootSpace';
import { rigLabelHeight, rigRotation } from './rigShape';

export interface SceneLabel {
  text: string;
  worldPosition: Vec3;
}

/** The distance from which names grow smaller. */
const distanceFactor = 3;

/** The scale of a name, on the screen and in pictures. */
export const labelScale = ({ fov }: { fov: number }, distance: number) =>
  Math.min(1, distanceFactor / (2 * Math.tan((fov * Math.PI) / 360) * distance));

/** The names in drawing order, so that the nearer of two covers the other. */
export const farthestFirst = (labels: readonly SceneLabel[], eye: Vec3) =>
  labels
    .map(label => ({ ...label, distance: Math.hypot(...subtractVectors(label.worldPosition, eye)) }))
    .sort((a, b) => b.distance - a.distance);

const above = ({ position, rotation, scale }: DirectorTransform, height: number): Vec3 =>
  addVectors(position, turnByEuler([0, height * scale[1], 0], rotation));

/** The names over the characters, if the scene shows names. Pictures of the scene contain them too. */
export function figureLabels({ scene, objects }: DirectorDeskProject['project']): SceneLabel[] {
  if (!scene.showLabels) return [];
  return objects
    .filter(({ kind, visible, name }) => kind === 'character' && visible && name.trim())
    .map(object => ({
      text: object.name,
      worldPosition: pointToWorld(above(object.transform, figureLabelHeight(object)), scene),
    }));
}

/** The names over the cameras, while cameras are drawn. */
export function cameraLabels({
  viewMode,
  project,
}: Pick<DirectorDeskProject, 'viewMode' | 'project'>): SceneLabel[] {
  const { scene, cameras, objects } = project;
  if (!scene.showLabels || viewMode !== 'director') return [];
  const hidden = new Set(objects.flatMap(({ visible, linkedCameraId }) => (visible ? [] : [linkedCameraId])));
  return cameras
    .filter(({ id }) => !hidden.has(id))
    .map(({ name, transform, target }) => ({
      text: name,
      worldPosition: pointToWorld(
        above({ ...transform, rotation: rigRotation(transform.position, target) }, rigLabelHeight),
        scene,
      ),
    }));
}

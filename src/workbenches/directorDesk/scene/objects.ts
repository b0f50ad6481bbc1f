/*
 * Edits the objects, cameras and scene settings of a desk by returning a new desk, never by
 * changing the given one. Edits of objects run through `changeObjects`, which replaces the picked
 * objects and passes the replaced ones to `aimAt` with the cameras. Identity carries meaning
 * throughout: an object, project or desk that comes back as the same reference counts as
 * unchanged.
 */
import { mapList } from '@/canvas/model/lists';
import { defaultBodyType } from '../document/defaults';
import type {
  DirectorDeskProject,
  DirectorObject,
  DirectorProject,
  DirectorSceneSettings,
  DirectorTransform,
} from '../records';
import { aimAt } from './anchors';
import { normalizeBodyType } from './rig';

type Desk = DirectorDeskProject;

/** The desk with another project; the same desk if the project is the same. */
export const withProject = (desk: Desk, project: DirectorProject): Desk =>
  project === desk.project ? desk : { ...desk, project };

/** Changes the objects that `isMeant` picks, and aims the cameras that follow them anew. */
export function changeObjects(
  desk: Desk,
  isMeant: (object: DirectorObject) => boolean,
  change: (object: DirectorObject) => DirectorObject,
): Desk {
  const { project } = desk;
  const changed: DirectorObject[] = [];
  const objects = mapList(project.objects, object => {
    if (!isMeant(object)) return object;
    const next = change(object);
    // Only replaced objects are collected, so a `change` that returns its argument doesn't cause
    // any camera to be aimed anew.
    if (next !== object) changed.push(next);
    return next;
  });
  if (objects === project.objects) return desk;
  return { ...desk, project: { ...project, objects, cameras: aimAt(project.cameras, changed) } };
}

const changeObject = (desk: Desk, id: string, change: (object: DirectorObject) => DirectorObject) =>
  changeObjects(desk, object => object.id === id, change);

/** Whether a scale is usable. 0 comes from an emptied field, and couldn't be scaled back. */
const isScale = (scale: DirectorTransform['scale']) => scale.every(factor => factor !== 0);

/**
 * Drops a scale that holds a 0 and keeps the other parts: `{ position, scale: [0, 1, 1] }` becomes
 * `{ position }`.
 */
export function withoutEmptyScale(parts: Partial<DirectorTransform>): Partial<DirectorTransform> {
  if (!parts.scale || isScale(parts.scale)) return parts;
  const { scale, ...others } = parts;
  return others;
}

/** Changes an object's transform. A camera's body takes its camera along, which keeps its target. */
export function updateObjectTransform(desk: Desk, id: string, parts: Partial<DirectorTransform>): Desk {
  const given = withoutEmptyScale(parts);
  // A lone unusable scale leaves nothing to apply, and the caller gets the very same desk back.
  if (Object.keys(given).length === 0) return desk;
  const moved = changeObject(desk, id, object => ({
    ...object,
    transform: { ...object.transform, ...given },
  }));
  // Read from `moved`, not from `desk`, because the camera must receive the new transform.
  const body = moved.project.objects.find(object => object.id === id);
  if (body?.kind !== 'camera' || !body.linkedCameraId) return moved;
  const cameras = mapList(moved.project.cameras, camera =>
    camera.id === body.linkedCameraId ? { ...camera, transform: body.transform } : camera,
  );
  return withProject(moved, { ...moved.project, cameras });
}

/**
 * A scale of 0 becomes [0, 0, 0], which `updateObjectTransform` discards.
 */
export const updateUniformScale = (desk: Desk, id: string, scale: number): Desk =>
  updateObjectTransform(desk, id, { scale: [scale, scale, scale] });

export const updateObjectName = (desk: Desk, id: string, name: string): Desk =>
  changeObject(desk, id, object => ({ ...object, name }));

export const updateObjectColor = (desk: Desk, id: string, color: string): Desk =>
  changeObject(desk, id, object => ({ ...object, color }));

export const toggleObjectVisible = (desk: Desk, id: string): Desk =>
  changeObject(desk, id, object => ({ ...object, visible: !object.visible }));

export const toggleObjectLocked = (desk: Desk, id: string): Desk =>
  changeObject(desk, id, object => ({ ...object, locked: !object.locked }));

/**
 * An unknown build is stored as 'mannequin'. Objects of another kind are returned as they are.
 */
export const updateCharacterBodyType = (desk: Desk, id: string, bodyType: string = defaultBodyType): Desk =>
  changeObject(desk, id, object =>
    object.kind === 'character' ? { ...object, bodyType: normalizeBodyType(bodyType) } : object,
  );

export function updateScene(desk: Desk, { scale, ...settings }: Partial<DirectorSceneSettings>): Desk {
  // A missing scale or one of 0 spreads nothing, so the old one stays; `pointToScene` divides by
  // it.
  const scene = { ...desk.project.scene, ...settings, ...(scale && { scale }) };
  return withProject(desk, { ...desk.project, scene });
}

export const setSceneName = (desk: Desk, name: string): Desk => withProject(desk, { ...desk.project, name });

import { mapList } from '@/canvas/model/lists';
import { isEqual } from '@/canvas/model/plainValues';
import { keysOf } from '@/common/keysOf';
import { createDefaultDirectorProject, showProject } from '../document/defaults';
import type { DirectorDeskProject, DirectorProject } from '../records';

const deskFields = keysOf(showProject(createDefaultDirectorProject()));

/** The part of the store's state that is written to the node. */
export const deskOf = (desk: DirectorDeskProject): DirectorDeskProject =>
  Object.fromEntries(deskFields.map(field => [field, desk[field]])) as unknown as DirectorDeskProject;

/**
 * A step of the history with the present captures: these are never undone. Only cameras that still exist are updated.
 */
export function withPresentCaptures(
  step: DirectorDeskProject,
  { cameras: present }: DirectorProject,
): DirectorDeskProject {
  const cameras = mapList(step.project.cameras, camera => {
    const now = present.find(({ id }) => id === camera.id);
    if (!now || now.captures === camera.captures) return camera;
    return { ...camera, captures: now.captures, lastCaptureUrl: now.lastCaptureUrl };
  });
  return { ...step, project: { ...step.project, cameras } };
}

export const isSameScene = (a: DirectorDeskProject, b: DirectorDeskProject) => isEqual(a, b);

import { mapList } from '@/canvas/model/lists';
import { isEqual } from '@/canvas/model/plainValues';
import type { DirectorDeskProject, DirectorProject } from '../records';

/** The part of the store's state that is stored. */
export const deskOf = ({
  viewMode,
  selectedObjectId,
  selectedObjectIds,
  selectedCrowdId,
  directorInspectorMode,
  transformMode,
  viewportAspectRatio,
  viewportRuleOfThirdsEnabled,
  viewportPanelsCollapsed,
  project,
}: DirectorDeskProject): DirectorDeskProject => ({
  viewMode,
  selectedObjectId,
  selectedObjectIds,
  selectedCrowdId,
  directorInspectorMode,
  transformMode,
  viewportAspectRatio,
  viewportRuleOfThirdsEnabled,
  viewportPanelsCollapsed,
  project,
});

/** The step to go back to. Captures are never undone: those cameras that are still there have what they have now. */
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

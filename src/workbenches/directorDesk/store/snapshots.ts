import { mapList } from '@/canvas/model/lists';
import { isEqual } from '@/canvas/model/plainValues';
import type { DirectorDeskProject, DirectorProject } from '../records';
import type { DirectorUndoSnapshot } from './records';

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

function withCameras(project: DirectorProject, cameras: DirectorProject['cameras']): DirectorProject {
  return cameras === project.cameras ? project : { ...project, cameras };
}

export function undoSnapshotOf(state: DirectorDeskProject): DirectorUndoSnapshot {
  const desk = deskOf(state);
  const cameras = mapList(desk.project.cameras, camera =>
    camera.captures.length > 0 || camera.lastCaptureUrl !== null
      ? { ...camera, captures: [], lastCaptureUrl: null }
      : camera,
  );
  return { ...desk, project: withCameras(desk.project, cameras) };
}

/** The step to go back to, with the captures that its cameras have now. */
export function withPresentCaptures(
  snapshot: DirectorUndoSnapshot,
  present: DirectorProject,
): DirectorDeskProject {
  const cameras = mapList(snapshot.project.cameras, camera => {
    const now = present.cameras.find(({ id }) => id === camera.id);
    if (!now?.captures.length) return camera;
    return { ...camera, captures: now.captures, lastCaptureUrl: now.lastCaptureUrl };
  });
  return { ...snapshot, project: withCameras(snapshot.project, cameras) };
}

export const isSameScene = (a: DirectorUndoSnapshot, b: DirectorUndoSnapshot) => isEqual(a, b);

import { idsOf } from '../document/names';
import type { DirectorDeskProject, DirectorProject, ViewMode } from '../records';
import { isMemberOf } from './crowds';

/**
 * The functions here change the selection and other states of the desk. These are stored with the scene, but are no
 * steps of its history.
 */

type Desk = DirectorDeskProject;

/** The ids of the selected objects, also when only `selectedObjectId` names one. */
export const selectionOf = ({
  selectedObjectIds,
  selectedObjectId,
}: Pick<Desk, 'selectedObjectIds' | 'selectedObjectId'>): string[] => {
  if (selectedObjectIds.length > 0) return selectedObjectIds;
  return selectedObjectId ? [selectedObjectId] : [];
};

/** Selects these objects; the inspector edits the last one. */
export const selecting = (ids: string[], crowdId: string | null = null) => ({
  selectedObjectId: ids.at(-1) ?? null,
  selectedObjectIds: ids,
  selectedCrowdId: crowdId,
  directorInspectorMode: 'auto' as const,
});

const selectingNothing = { selectedObjectId: null, selectedObjectIds: [], selectedCrowdId: null };

/** The active camera after selecting an object: the object's own camera, else the one that was active before. */
function activeCameraBeside(objectId: string | null, { objects, activeCameraId }: DirectorProject) {
  const object = objects.find(({ id }) => id === objectId);
  return (object?.kind === 'camera' && object.linkedCameraId) || activeCameraId;
}

const withActiveCamera = (project: DirectorProject, activeCameraId: string | null): DirectorProject =>
  activeCameraId === project.activeCameraId ? project : { ...project, activeCameraId };

const setterOf =
  <Name extends keyof Desk>(name: Name) =>
  (desk: Desk, value: Desk[Name]): Desk => ({ ...desk, [name]: value });

export const setTransformMode = setterOf('transformMode');
export const setViewportAspectRatio = setterOf('viewportAspectRatio');
export const setViewportRuleOfThirdsEnabled = setterOf('viewportRuleOfThirdsEnabled');
export const setViewportPanelsCollapsed = setterOf('viewportPanelsCollapsed');

export const toggleViewportPanelsCollapsed = (desk: Desk): Desk =>
  setViewportPanelsCollapsed(desk, !desk.viewportPanelsCollapsed);

export function setViewMode(desk: Desk, viewMode: ViewMode): Desk {
  const { activeCameraId, cameras } = desk.project;
  const looked = viewMode === 'camera' ? (activeCameraId ?? cameras[0]?.id ?? null) : activeCameraId;
  return { ...desk, viewMode, project: withActiveCamera(desk.project, looked) };
}

export const selectObject = (desk: Desk, id: string | null): Desk => ({
  ...desk,
  ...selecting(id === null ? [] : [id]),
  project: withActiveCamera(desk.project, activeCameraBeside(id, desk.project)),
});

export function selectCrowd(desk: Desk, crowdId: string | null): Desk {
  if (crowdId === null) return { ...desk, ...selectingNothing };
  const members = desk.project.objects.filter(isMemberOf(crowdId));
  return members.length > 0 ? { ...desk, ...selecting(idsOf(members), crowdId) } : desk;
}

/** Adds an object to the selection, or removes it. */
export function toggleObjectSelection(desk: Desk, id: string): Desk {
  if (!desk.project.objects.some(object => object.id === id)) return desk;
  const selected = selectionOf(desk);
  const ids = selected.includes(id) ? selected.filter(other => other !== id) : [...selected, id];
  return {
    ...desk,
    ...selecting(ids),
    project: withActiveCamera(desk.project, activeCameraBeside(id, desk.project)),
  };
}

/** Shows the scene's settings in the inspector, and clears the selection. */
export const openSceneInspector = (desk: Desk): Desk => ({
  ...desk,
  ...selectingNothing,
  directorInspectorMode: 'scene',
});

export function setActiveCamera(desk: Desk, cameraId: string): Desk {
  const body = desk.project.objects.find(
    object => object.kind === 'camera' && object.linkedCameraId === cameraId,
  );
  return {
    ...desk,
    ...selecting(body ? [body.id] : []),
    directorInspectorMode: desk.directorInspectorMode,
    project: withActiveCamera(desk.project, cameraId),
  };
}

import { useMemo } from 'react';
import { viewOfCamera } from '../../document/cameraViews';
import type { CameraSnapshot, DirectorCamera, DirectorDeskProject } from '../../records';
import { viewToScene, viewToWorld } from '../../scene/rootSpace';
import { useDirectorStore } from '../../store/director';
import { useFreeView } from './freeView';

/** The camera that the user looks through. Nothing in the director's view, or in a scene without cameras. */
export const lookedThrough = ({
  viewMode,
  project,
}: Pick<DirectorDeskProject, 'viewMode' | 'project'>): DirectorCamera | undefined =>
  viewMode === 'camera' ? project.cameras.find(({ id }) => id === project.activeCameraId) : undefined;

/** The viewport's view, in world coordinates. */
export function useShownView(): CameraSnapshot {
  const camera = useDirectorStore(lookedThrough);
  const settings = useDirectorStore(({ project }) => project.scene);
  const free = useFreeView(({ view }) => view);
  return useMemo(
    () => (camera ? viewToWorld(viewOfCamera(camera), settings) : free),
    [camera, settings, free],
  );
}

/** The viewport's view, in scene coordinates. */
export function getViewportCameraSnapshot(): CameraSnapshot {
  const desk = useDirectorStore.getState();
  const camera = lookedThrough(desk);
  return camera ? viewOfCamera(camera) : viewToScene(useFreeView.getState().view, desk.project.scene);
}

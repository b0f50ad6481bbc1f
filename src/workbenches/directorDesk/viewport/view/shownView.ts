import { useMemo } from 'react';
import { cameraEye } from '../../document/cameraViews';
import { roundVector } from '../../document/vectors';
import type { CameraSnapshot, DirectorCamera, DirectorDeskProject } from '../../records';
import { viewToScene, viewToWorld } from '../../scene/rootSpace';
import { useDirectorStore } from '../../store/director';
import { useFreeView } from './freeView';

/** The camera that is looked through. Nothing in the director's view, or in a scene without cameras. */
export const lookedThrough = ({
  viewMode,
  project,
}: Pick<DirectorDeskProject, 'viewMode' | 'project'>): DirectorCamera | undefined =>
  viewMode === 'camera' ? project.cameras.find(({ id }) => id === project.activeCameraId) : undefined;

/** In the scene's own coordinates. */
export const viewOfCamera = (camera: DirectorCamera): CameraSnapshot => ({
  fov: camera.fov,
  position: roundVector(cameraEye(camera)),
  target: camera.target,
});

/** What the viewport shows, in world coordinates. */
export function useShownView(): CameraSnapshot {
  const camera = useDirectorStore(lookedThrough);
  const settings = useDirectorStore(({ project }) => project.scene);
  const free = useFreeView(({ view }) => view);
  return useMemo(
    () => (camera ? viewToWorld(viewOfCamera(camera), settings) : free),
    [camera, settings, free],
  );
}

/** The director's view as a camera of the scene would have it. */
export const getViewportCameraSnapshot = (): CameraSnapshot =>
  viewToScene(useFreeView.getState().view, useDirectorStore.getState().project.scene);

import { Euler, type PerspectiveCamera, Vector3 } from 'three';
import { viewOfCamera } from '../../document/cameraViews';
import type { DirectorCamera, DirectorSceneSettings } from '../../records';
import { viewToWorld } from '../../scene/rootSpace';
import { rigOrientation } from '../objects/rigShape';
import { useFreeView } from './freeView';

/**
 * Lets the 3D view's camera see exactly the frame of the given one, wherever the scene was moved. Without one, it sees the
 * director's view.
 */
export function lookThrough(
  camera: PerspectiveCamera,
  looked: DirectorCamera | undefined,
  scene: DirectorSceneSettings,
): void {
  const { fov, position, target } = looked
    ? viewToWorld(viewOfCamera(looked), scene)
    : useFreeView.getState().view;
  const up = new Vector3(0, 1, 0);
  if (looked) {
    up.applyQuaternion(rigOrientation(looked.transform.position, looked.target));
    up.applyEuler(new Euler(...scene.rotation));
  }
  camera.fov = fov;
  camera.up.copy(up);
  camera.position.set(...position);
  camera.lookAt(...target);
  camera.updateProjectionMatrix();
}

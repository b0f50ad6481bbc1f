/*
 * Narrows a camera's type before perspective-only members like `fov` are used.
 */
import { type Camera, PerspectiveCamera } from 'three';

export const isPerspective = (camera: Camera): camera is PerspectiveCamera =>
  camera instanceof PerspectiveCamera;

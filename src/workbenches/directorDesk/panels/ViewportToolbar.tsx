import type { CameraSnapshot } from '../records';

interface ViewportToolbarProps {
  /** What the viewport shows now. */
  getViewportCameraSnapshot(): CameraSnapshot;
}

/** Over the lower edge of the viewport: everything that adds to the scene. */
export function ViewportToolbar(_: ViewportToolbarProps) {
  return null;
}

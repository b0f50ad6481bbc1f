import type { PoseControls } from '../scene/rig';

export interface PosePreset {
  id: string;
  label: string;
  controls: PoseControls;
}

/** In the order in which they are offered. "stand" is what new characters have. */
export const posePresets: readonly PosePreset[] = [{ id: 'stand', label: '站立', controls: {} }];

import { phaseFieldText } from '../../model/motionPhases';
import type { MotionPhase, Storyboard } from '../../records';

/** Makes phases the shot's own, in all fields that tell its movement. */
export function setMotionPhases(shot: Storyboard, phases: MotionPhase[]): void {
  shot.motion_phases = phases;
  for (const field of ['camera_movement', 'subject_movement', 'motion_evidence'] as const) {
    shot[field] = phaseFieldText(phases, field);
  }
}

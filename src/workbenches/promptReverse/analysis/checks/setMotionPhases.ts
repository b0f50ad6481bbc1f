import { phaseFieldText } from '../../model/motionPhases';
import type { MotionPhase, Storyboard } from '../../records';

/** Gives a shot its motion phases, and updates all fields that describe its movement. */
export function setMotionPhases(shot: Storyboard, phases: MotionPhase[]): void {
  shot.motion_phases = phases;
  for (const field of ['camera_movement', 'subject_movement', 'motion_evidence'] as const) {
    shot[field] = phaseFieldText(phases, field);
  }
}

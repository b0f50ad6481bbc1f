/*
 * Turns the loosely timed storyboards of an analysis into shots that run forward without overlap,
 * changing the given analysis in place. A first pass fits the times, with a cursor at the end of
 * the last kept shot. A second pass numbers the kept shots and completes their other fields, once
 * the times are final.
 */
import { normaliseCameraMovement } from '../../model/camera';
import { storyboardMotionPhases } from '../../model/motionPhases';
import { estimatedSeconds, isEmptyValue, numberOr, recordsIn, setDefaults } from '../../model/values';
import type { Analysis, Storyboard } from '../../records';

const shortestMs = 100;

const defaults = {
  subject_movement: '',
  motion_evidence: '',
  bgm: '无 BGM',
  rendering_and_effects: '',
  color_grading_and_filter: '',
  visible_texts: [],
  dialogue_segments: [],
  sound_effects: [],
};

function endOf({ end_ms, estimated_seconds }: Storyboard, start: number): number {
  if (end_ms !== undefined && end_ms !== null) return numberOr(end_ms, start) || start;
  return start + Math.round(numberOr(estimated_seconds, 0) * 1000);
}

/** Numbers the shots, sets their times in the film, and completes required fields. */
export function normalizeStoryboardTimeline(analysis: Analysis, durationMs: number): Analysis {
  const shots: Storyboard[] = recordsIn(analysis.storyboards);
  if (shots.length === 0) return analysis;
  const kept: Storyboard[] = [];
  let cursor = 0;
  for (const shot of shots) {
    const start = Math.min(Math.max(numberOr(shot.start_ms, 0) || cursor, cursor), durationMs);
    // A model can name more shots than the film has room for.
    if (kept.length > 0 && durationMs - start < shortestMs) continue;
    // With the cursor at 1000, a shot given as 500 to 900 starts at 1000 and ends at 1100.
    const end = Math.min(durationMs, Math.max(start + shortestMs, endOf(shot, start)));
    Object.assign(shot, { start_ms: start, end_ms: end });
    kept.push(shot);
    cursor = end;
  }
  const last = kept.at(-1);
  // In a film of 1050 ms, a shot that would start at 1000 is dropped and the one before it is
  // stretched to 1050. The loop below reads this end.
  if (last) last.end_ms = durationMs;
  for (const [index, shot] of kept.entries()) {
    shot.number = index + 1;
    shot.estimated_seconds = estimatedSeconds(Number(shot.start_ms), Number(shot.end_ms));
    shot.camera_movement = normaliseCameraMovement(shot.camera_movement);
    setDefaults(shot, defaults);
    if (!isEmptyValue(shot.motion_phases)) shot.motion_phases = storyboardMotionPhases(shot);
  }
  analysis.storyboards = kept;
  return analysis;
}

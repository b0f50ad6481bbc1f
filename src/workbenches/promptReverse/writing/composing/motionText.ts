import { normaliseCameraMovement } from '../../model/camera';
import { storyboardMotionPhases } from '../../model/motionPhases';
import { spanText } from '../../model/values';
import type { Storyboard } from '../../records';
import { normalisePhrases } from '../phrases';

function cameraText(movement: unknown): string {
  const pieces = normaliseCameraMovement(movement).split('，');
  const text = pieces.map(normalisePhrases).filter(Boolean).join('，');
  return text ? `运镜：${text}` : '运镜沿用原片，不新增镜头运动';
}

const subjectText = (movement: unknown) => {
  const text = normalisePhrases(movement);
  return text && `主体运动：${text}`;
};

/** Describes the movement in a shot: camera and subject apart, with times where it changes. */
export function motionText(shot: Storyboard): string {
  const phases = storyboardMotionPhases(shot);
  if (phases.length === 0) {
    const subject = subjectText(shot.subject_movement) || subjectText(shot.action);
    return [cameraText(shot.camera_movement), subject].filter(Boolean).join('；');
  }
  const spans: { start: number; end: number; text: string }[] = [];
  for (const phase of phases) {
    const subject = subjectText(phase.subject_movement) || '不新增未经确认的主体动作';
    const text = `${cameraText(phase.camera_movement)}；${subject}`;
    const last = spans.at(-1);
    if (last?.text === text) last.end = phase.end_ms;
    else spans.push({ start: phase.start_ms, end: phase.end_ms, text });
  }
  const told = spans.map(({ start, end, text }) => `${spanText(start, end)}秒：${text}`);
  return `镜内连续运动（原片时间，阶段变化不是切镜）：${told.join('；')}`;
}

import { normaliseCameraMovement } from '../../model/camera';
import { storyboardMotionPhases } from '../../model/motionPhases';
import { spanText } from '../../model/values';
import type { Storyboard } from '../../records';
import { normalisePhrases } from '../phrases';

function cameraText(movement: unknown): string {
  const text = normalisePhrases(normaliseCameraMovement(movement));
  return text ? `运镜：${text}` : '运镜沿用原片，不新增镜头运动';
}

const subjectText = (movement: unknown) => {
  const text = normalisePhrases(movement);
  return text && `主体运动：${text}`;
};

/** What moves in a shot: the camera and the subject, told apart, and by time where it changes. */
export function motionText(shot: Storyboard): string {
  const phases = storyboardMotionPhases(shot);
  if (phases.length === 0) {
    const subject = subjectText(shot.subject_movement) || subjectText(shot.action);
    return [cameraText(shot.camera_movement), subject].filter(Boolean).join('；');
  }
  const spans = phases.map(phase => {
    const subject = subjectText(phase.subject_movement) || '不新增未经确认的主体动作';
    return `${spanText(phase.start_ms, phase.end_ms)}秒：${cameraText(phase.camera_movement)}；${subject}`;
  });
  return `镜内连续运动（原片时间，阶段变化不是切镜）：${spans.join('；')}`;
}

import { storyboardMotionPhases } from '../../model/motionPhases';
import { addText, recordsIn, textOf, textsIn, timeValue, withoutRepeats } from '../../model/values';
import type { Analysis, Fields, MotionPhase, Storyboard } from '../../records';
import { setMotionPhases } from './setMotionPhases';

const move =
  '转身|转过身|转向|侧过身|回身|回头|走(?!廊|道)|行进|迈步|奔跑|跑|跳|后退|起身|站起|坐下|蹲下|躺下|弯腰';
const moves = new RegExp(move);
const movesNot = new RegExp(`(?:没有|没|未|不|无|并非)[^，。；、]{0,4}(?:${move})`, 'g');
const still =
  /静止|不动|(?:没有|未见|未|无)(?:明显|任何|主动)*(?:的)?(?:移动|位移|动作|运动|转身)|保持(?:原位|姿势|姿态|站姿|坐姿)/;

const isMoving = (text: string) => moves.test(text.replace(movesNot, ''));
const isStill = (text: string) => still.test(text) && !isMoving(text);

const spanOf = ({ start_ms, end_ms }: Fields) => ({
  start: timeValue(start_ms) ?? 0,
  end: timeValue(end_ms) ?? 0,
});

/** Cuts a phase into pieces, and marks those during which a contradicting action was seen. */
function markConflicts(phase: MotionPhase, actions: readonly Fields[]): MotionPhase[] {
  const { start_ms: start, end_ms: end, subject_movement: movement } = phase;
  const inner = actions.flatMap(action => Object.values(spanOf(action))).filter(at => at > start && at < end);
  const times = [...new Set([start, ...inner, end])].sort((one, other) => one - other);
  return times.slice(1).map((to, at) => {
    const piece = { ...phase, start_ms: times[at] ?? start, end_ms: to };
    const seen = actions.filter(action => {
      const span = spanOf(action);
      return span.start < to && span.end > piece.start_ms;
    });
    if (seen.length === 0) return piece;
    const acting = seen.map(action => textOf(action.body_pose_and_action)).join('；');
    return {
      ...piece,
      motion_evidence: `${phase.motion_evidence}；主体运动冲突待核查：运镜校验为「${movement}」，表演观察为「${acting}」`,
      subject_movement: '主体运动有冲突，无法可靠判定是否转身',
      confidence: 'low',
      verified: false,
    };
  });
}

function reconcileShot(analysis: Analysis, shot: Storyboard): void {
  const actions = recordsIn(shot.action_phases).filter(({ body_pose_and_action: acting }) =>
    isMoving(textOf(acting)),
  );
  let hasConflict = false;
  const phases = storyboardMotionPhases(shot).flatMap(phase => {
    const against = actions.filter(action => {
      const { start, end } = spanOf(action);
      return start < phase.end_ms && end > phase.start_ms;
    });
    if (against.length === 0 || !isStill(phase.subject_movement)) return [phase];
    hasConflict = true;
    return markConflicts(phase, against);
  });
  if (!hasConflict) return;
  setMotionPhases(shot, phases);
  shot.motion_confidence = 'low';
  const text = `分镜 ${shot.number} 的人物运动存在不同观察结果，保留表情动作阶段并标记冲突，未自动改写为全程静止。`;
  addText(analysis, 'warnings', text);
}

const showsStillSubject = (shot: Storyboard) => {
  const phases = storyboardMotionPhases(shot, { legacy: true });
  return phases.length > 0 && phases.every(({ subject_movement: movement }) => isStill(movement));
};

/** Marks the times at which one check saw a still subject and the other a moving one. Neither is preferred. */
export function reconcileSubjectMotion(analysis: Analysis): void {
  const shots: Storyboard[] = recordsIn(analysis.storyboards);
  for (const shot of shots) reconcileShot(analysis, shot);
  if (shots.length === 0 || !shots.every(showsStillSubject) || !Array.isArray(analysis.actions)) return;
  const actions = textsIn(analysis.actions).map(text =>
    isMoving(text) ? text.replace(new RegExp(move, 'g'), '保持姿态') : text,
  );
  analysis.actions = withoutRepeats([...actions, '主体整体基本静止，观察角度变化主要来自摄影机运动']);
}

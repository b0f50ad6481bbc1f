import type { Fields } from '../records';
import { textOf } from './values';

/** The aspects of acting that a check describes, in the order of the prompts. */
export const performanceFields = [
  ['facial_expression', '表情'],
  ['eyes_and_gaze', '视线'],
  ['mouth', '口型'],
  ['hand_gesture', '手势'],
  ['body_pose_and_action', '动作'],
  ['action_transition', '动作衔接'],
] as const;

const placeholder =
  /^(?:无|暂无|未知|不详|不可见|看不清|未确认|未见变化|无法(?:判断|辨认|确认|识别)|n\/?a|none|null|unknown|-+)$/i;

/** The filled fields of a phase, with their labels. */
export const performanceTexts = (phase: Fields): { field: string; label: string; text: string }[] =>
  performanceFields.flatMap(([field, label]) => {
    const text = textOf(phase[field]);
    return text === '' || placeholder.test(text) ? [] : { field, label, text };
  });

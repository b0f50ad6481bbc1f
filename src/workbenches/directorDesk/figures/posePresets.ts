/*
 * Lists the ready-made poses of a figure, each as a sparse set of joint angles. A symmetric pose
 * is written for the left side, and `bothSides` derives the right side from it. Other poses name
 * the two sides themselves, and some spread derived angles in among single ones. There the order
 * counts: of two entries with the same name, the later one wins.
 */
import type { PoseControlKey } from '../scene/rig';

export interface PosePreset {
  /**
   * Differs from pose to pose; two poses with the same id couldn't be told apart by it.
   */
  id: string;
  label: string;
  /**
   * Holds just the controls that the pose sets: `point` names three, `stand` none. Code that reads
   * a pose has to cope with absent controls.
   */
  controls: Partial<Record<PoseControlKey, number>>;
}

/**
 * The left side's controls without their prefix: `leftKnee.bend` gives `Knee.bend`. Going through
 * `infer Key` makes the test run for each key by itself, so keys such as `body.pitch` drop out as
 * `never`. Tested as one union, the keys wouldn't match and nothing would be left. A misspelt
 * control in a call of `bothSides` therefore doesn't compile.
 */
type LimbControl = PoseControlKey extends infer Key
  ? Key extends `left${infer Control}`
    ? Control
    : never
  : never;

/** The angles of both sides, given those of the left one. Twists and spreads turn the other way on the right. */
function bothSides(left: Partial<Record<LimbControl, number>>): PosePreset['controls'] {
  // Each angle becomes two entries. `Hip.pitch: 88` gives 88 on the left and on the right, while
  // `Hip.twist: -6` gives -6 on the left and 6 on the right. The sign depends on the words `twist`
  // and `spread` in the control's name, so a new control that has to be mirrored needs one of them
  // or a case of its own here.
  const sides = Object.entries(left).flatMap(([control, angle]) => [
    [`left${control}`, angle],
    [`right${control}`, /twist|spread/.test(control) ? -angle : angle],
  ]);
  // The compiler doesn't check these keys, as they are put together from strings. They fit only
  // while each left control has a right one of the same name.
  return Object.fromEntries(sides);
}

/** The poses in the order in which they are offered. New characters have "stand". */
export const posePresets: readonly PosePreset[] = [
  { id: 'stand', label: '站立', controls: {} },
  {
    id: 'walk',
    label: '行走',
    controls: {
      'leftHip.pitch': 26,
      'leftKnee.bend': 6,
      'leftFoot.pitch': 8,
      'rightHip.pitch': -20,
      'rightKnee.bend': 24,
      'rightFoot.pitch': -18,
      'leftShoulder.pitch': -24,
      'leftElbow.bend': 14,
      'rightShoulder.pitch': 26,
      'rightElbow.bend': 22,
    },
  },
  {
    id: 'run',
    label: '奔跑',
    controls: {
      'body.pitch': -12,
      'leftHip.pitch': 68,
      'leftKnee.bend': 80,
      'rightHip.pitch': -28,
      'rightKnee.bend': 48,
      'rightFoot.pitch': -35,
      'leftShoulder.pitch': -48,
      'leftElbow.bend': 88,
      'rightShoulder.pitch': 42,
      'rightElbow.bend': 90,
    },
  },
  {
    id: 'sit',
    label: '坐姿',
    controls: bothSides({
      'Hip.pitch': 88,
      'Hip.twist': -6,
      'Knee.bend': 88,
      'Shoulder.pitch': 10,
      'Elbow.bend': 56,
    }),
  },
  {
    id: 'sit-floor',
    label: '席地而坐',
    controls: {
      'torso.pitch': -6,
      ...bothSides({
        'Hip.pitch': 86,
        'Hip.twist': -48,
        'Hip.spread': 72,
        'Knee.bend': 128,
        'Shoulder.pitch': 30,
        'Shoulder.twist': -14,
        'Elbow.bend': 34,
      }),
    },
  },
  {
    id: 'kneel',
    label: '跪姿',
    controls: bothSides({
      'Hip.pitch': 4,
      'Knee.bend': 90,
      'Foot.pitch': -78,
      'Shoulder.pitch': 12,
      'Elbow.bend': 24,
    }),
  },
  {
    id: 'crouch',
    label: '蹲下',
    controls: {
      'body.pitch': -28,
      'torso.pitch': -12,
      'head.pitch': -24,
      ...bothSides({
        'Hip.pitch': 132,
        'Hip.twist': -12,
        'Knee.bend': 138,
        'Foot.pitch': 34,
        'Shoulder.pitch': 62,
        'Elbow.bend': 40,
      }),
    },
  },
  {
    id: 'lie',
    label: '平躺',
    controls: {
      'body.pitch': 90,
      ...bothSides({ 'Shoulder.spread': -14, 'Hip.spread': -5, 'Foot.pitch': -20 }),
    },
  },
  {
    id: 'point',
    label: '指向',
    controls: { 'rightShoulder.pitch': 88, 'leftShoulder.spread': -4, 'leftElbow.bend': 10 },
  },
  {
    id: 'wave',
    label: '挥手',
    controls: {
      'rightShoulder.pitch': 88,
      'rightShoulder.twist': 66,
      'rightElbow.bend': 96,
      'leftElbow.bend': 8,
    },
  },
  {
    id: 'arms-crossed',
    label: '双臂交叉',
    controls: {
      'leftShoulder.pitch': 16,
      'leftShoulder.twist': 55,
      'leftElbow.bend': 82,
      'rightShoulder.pitch': 26,
      'rightShoulder.twist': -52,
      'rightElbow.bend': 74,
    },
  },
  {
    id: 'hands-on-hips',
    label: '双手叉腰',
    controls: bothSides({ 'Shoulder.pitch': -44, 'Shoulder.twist': 78, 'Elbow.bend': 88 }),
  },
  {
    id: 'reach',
    label: '伸手取物',
    controls: {
      'torso.pitch': -8,
      'head.pitch': -14,
      'rightShoulder.pitch': 128,
      'rightElbow.bend': 12,
      'leftShoulder.pitch': -12,
      'leftElbow.bend': 16,
      'leftHip.pitch': 14,
      'rightHip.pitch': -12,
      'rightKnee.bend': 8,
      'rightFoot.pitch': -16,
    },
  },
  {
    id: 'carry',
    label: '搬运',
    controls: {
      'torso.pitch': 6,
      ...bothSides({ 'Shoulder.pitch': 22, 'Elbow.bend': 72 }),
      'leftHip.pitch': 14,
      'leftKnee.bend': 10,
      'rightHip.pitch': -10,
      'rightKnee.bend': 8,
    },
  },
  {
    id: 'fight',
    label: '格斗',
    controls: {
      'body.yaw': -24,
      'torso.pitch': -10,
      'head.yaw': 20,
      'leftHip.pitch': 34,
      'leftHip.spread': -10,
      'leftKnee.bend': 36,
      'rightHip.pitch': -16,
      'rightHip.spread': 14,
      'rightKnee.bend': 26,
      'rightFoot.pitch': -8,
      'leftShoulder.pitch': 62,
      'leftShoulder.twist': 8,
      'leftElbow.bend': 84,
      'rightShoulder.pitch': 40,
      'rightShoulder.twist': -16,
      'rightElbow.bend': 118,
    },
  },
  {
    id: 'fall',
    label: '跌倒',
    controls: {
      'body.pitch': 48,
      'torso.pitch': -14,
      'head.pitch': 22,
      'leftHip.pitch': 62,
      'leftKnee.bend': 58,
      'rightHip.pitch': 36,
      'rightKnee.bend': 18,
      'leftShoulder.pitch': -34,
      'leftShoulder.spread': -24,
      'leftElbow.bend': 14,
      'rightShoulder.pitch': 74,
      'rightShoulder.spread': 30,
      'rightElbow.bend': 30,
    },
  },
];

import { type BodyType, bodyTypes, type CharacterRig, type Vec3 } from '../records';

/** The joints of a figure, and how its pose controls turn them. Controls are degrees; a missing one is 0. */

export type PoseControls = CharacterRig['controls'];

const axes = ['pitch', 'yaw', 'roll'] as const;
const limbAxes = ['pitch', 'twist', 'spread'] as const;
const tipAxes = ['twist', 'roll', 'pitch'] as const;

/** Every control, by joint. Hands, feet and "body.offsetY" (scene units) move the rigged figure only. */
const poseJoints = {
  body: [...axes, 'offsetY'],
  torso: axes,
  head: axes,
  leftShoulder: limbAxes,
  rightShoulder: limbAxes,
  leftElbow: ['bend'],
  rightElbow: ['bend'],
  leftHand: tipAxes,
  rightHand: tipAxes,
  leftHip: limbAxes,
  rightHip: limbAxes,
  leftKnee: ['bend'],
  rightKnee: ['bend'],
  leftFoot: tipAxes,
  rightFoot: tipAxes,
} as const;

type Joints = typeof poseJoints;
export type PoseJoint = keyof Joints;
export type PoseControlKey = { [Joint in PoseJoint]: `${Joint}.${Joints[Joint][number]}` }[PoseJoint];

type JointWith<Axis extends string> = {
  [Joint in PoseJoint]: Axis extends Joints[Joint][number] ? Joint : never;
}[PoseJoint];

export const normalizeBodyType = (value: unknown): BodyType =>
  bodyTypes.find(({ id }) => id === value)?.id ?? 'mannequin';

const poseLimits: Partial<Record<BodyType, number>> = { chibi: 58, child: 72 };

/** The largest angle of any joint of this build, in degrees. */
const poseLimit = (bodyType: unknown) => poseLimits[normalizeBodyType(bodyType)] ?? 90;

/** A control's angle in radians, within the limits of the build. */
export function jointAngle(controls: PoseControls, key: PoseControlKey, bodyType: unknown): number {
  const limit = poseLimit(bodyType);
  return (Math.min(limit, Math.max(-limit, controls[key] ?? 0)) * Math.PI) / 180;
}

/** The joints' rotations in the figure that is put together from primitives. */
export const proceduralJoints = {
  turned: (controls: PoseControls, joint: 'body' | 'torso' | 'head', bodyType: unknown): Vec3 => [
    jointAngle(controls, `${joint}.pitch`, bodyType),
    jointAngle(controls, `${joint}.yaw`, bodyType),
    jointAngle(controls, `${joint}.roll`, bodyType),
  ],
  bent: (controls: PoseControls, joint: JointWith<'bend'>, bodyType: unknown): Vec3 => [
    jointAngle(controls, `${joint}.bend`, bodyType),
    0,
    0,
  ],
  /** Mirrors a rotation: the body, the torso and the elbows pitch the other way. */
  mirrored: ([x, y, z]: Vec3): Vec3 => [-x, y, z],
};

/**
 * The Euler angles of a joint's bone in the rigged figure. They have no limits: a child can lie down as flat as
 * anybody.
 */
export function boneAngles(controls: PoseControls, joint: PoseJoint): Vec3 {
  const angle = (key: PoseControlKey) => ((controls[key] ?? 0) * Math.PI) / 180;
  switch (joint) {
    case 'body':
    case 'torso':
      return [angle(`${joint}.yaw`), angle(`${joint}.roll`), -angle(`${joint}.pitch`)];
    case 'head':
      return [angle('head.yaw'), angle('head.roll'), angle('head.pitch')];
    case 'leftShoulder':
    case 'rightShoulder':
      return [angle(`${joint}.twist`), angle(`${joint}.spread`), -angle(`${joint}.pitch`)];
    case 'leftHip':
    case 'rightHip':
      return [angle(`${joint}.twist`), -angle(`${joint}.spread`), angle(`${joint}.pitch`)];
    case 'leftElbow':
    case 'rightElbow':
    case 'leftKnee':
    case 'rightKnee':
      return [0, 0, -angle(`${joint}.bend`)];
    default:
      return [angle(`${joint}.twist`), angle(`${joint}.roll`), angle(`${joint}.pitch`)];
  }
}

const unitsPerInch = 0.0254;

/** How far the pelvis is lifted in the rigged figure's own units. */
export const pelvisOffset = (controls: PoseControls) => (controls['body.offsetY'] ?? 0) / unitsPerInch;

const figureHeights: Partial<Record<BodyType, number>> = {
  female: 1.98,
  slim: 1.98,
  broad: 2.08,
  muscular: 2.08,
  teen: 1.78,
  child: 1.46,
  chibi: 1.18,
};

/** The rigged figure's height, where its name stands. Cameras aim at half of it. */
export const nominalFigureHeight = (bodyType: unknown) => figureHeights[normalizeBodyType(bodyType)] ?? 2.04;

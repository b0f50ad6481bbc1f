import { Vector3 } from 'three';
import { bones } from './skeleton';
import type { Blob } from './surface';

type Point = [x: number, y: number, z: number];
type Options = Pick<Blob, 'stretch' | 'melt'>;

/** A blob whose points are measured from the bone's joint, with the limb hanging down. */
function blob(bone: string, from: Point, to: Point, radii: Blob['radii'], options: Options = {}): Blob {
  const found = bones.get(bone);
  if (!found) throw new Error(`No bone is named ${bone}`);
  return { bone, frame: found.frame, from: new Vector3(...from), to: new Vector3(...to), radii, ...options };
}

const pelvis = 'Bip001_Pelvis_03';
const spine = 'Bip001_Spine_04';
const chest = 'Bip001_Spine1_05';
const neck = 'Bip001_Neck_06';
const head = 'Bip001_Head_055';

const trunk = [
  blob(pelvis, [-0.055, -0.01, 0], [0.055, -0.01, 0], [0.112, 0.112], { stretch: [1, 1, 0.88], melt: 0.05 }),
  blob(spine, [0, -0.03, 0.005], [0, 0.14, 0.005], [0.13, 0.128], { stretch: [1, 1, 0.72], melt: 0.06 }),
  blob(chest, [0, 0.02, 0], [0, 0.175, 0], [0.135, 0.168], { stretch: [1, 1, 0.66], melt: 0.06 }),
  blob(chest, [-0.07, 0.17, 0.052], [0.07, 0.17, 0.052], [0.062, 0.062], { melt: 0.05 }),
  blob(neck, [0, -0.04, -0.004], [0, 0.12, 0.006], [0.06, 0.052], { melt: 0.045 }),
  blob(head, [0, 0.125, 0.006], [0, 0.128, 0.006], [0.112, 0.112], { stretch: [0.76, 1, 0.92], melt: 0.02 }),
  blob(head, [0, 0.078, 0.028], [0, 0.042, 0.056], [0.062, 0.038], { melt: 0.04 }),
  blob(head, [0, 0.132, 0.1], [0, 0.1, 0.113], [0.009, 0.0135], { melt: 0.024 }),
];

const arm = (s: number, [clavicle, upper, forearm, hand]: readonly [string, string, string, string]) => [
  blob(clavicle, [s * -0.01, 0.02, -0.016], [s * 0.11, -0.018, -0.008], [0.05, 0.05], { melt: 0.06 }),
  blob(upper, [0, -0.006, 0], [0, -0.08, 0], [0.056, 0.05], { melt: 0.05 }),
  blob(upper, [0, -0.08, 0], [0, -0.29, 0], [0.05, 0.038], { melt: 0.03 }),
  blob(forearm, [0, -0.01, 0], [0, -0.07, 0], [0.038, 0.042], { melt: 0.02 }),
  blob(forearm, [0, -0.07, 0], [0, -0.255, 0], [0.042, 0.025], { melt: 0.02 }),
  blob(hand, [0, -0.03, 0], [0, -0.09, 0.002], [0.036, 0.044], { stretch: [0.45, 1, 1], melt: 0.02 }),
  blob(hand, [0, -0.1, 0.002], [s * -0.006, -0.175, 0.004], [0.04, 0.029], {
    stretch: [0.34, 1, 1],
    melt: 0.012,
  }),
  blob(hand, [0, -0.03, 0.022], [s * -0.008, -0.095, 0.056], [0.014, 0.0105], { melt: 0.012 }),
];

const leg = (s: number, [thigh, calf, foot]: readonly [string, string, string]) => [
  blob(pelvis, [s * 0.062, -0.045, -0.038], [s * 0.066, -0.03, -0.038], [0.082, 0.078], { melt: 0.04 }),
  blob(thigh, [0, -0.01, 0], [0, -0.43, 0], [0.09, 0.055], { melt: 0.03 }),
  blob(calf, [0, 0, 0.004], [0, -0.11, -0.012], [0.052, 0.055], { melt: 0.03 }),
  blob(calf, [0, -0.11, -0.012], [0, -0.4, -0.008], [0.055, 0.034], { melt: 0.03 }),
  blob(foot, [0, -0.04, -0.03], [s * 0.006, -0.052, 0.06], [0.038, 0.034], { melt: 0.03 }),
  blob(foot, [s * 0.006, -0.052, 0.06], [s * 0.012, -0.056, 0.15], [0.038, 0.034], {
    stretch: [1.15, 0.7, 1],
    melt: 0.03,
  }),
];

/** The figure at rest, 1.86 high, facing +Z. */
export const body: Blob[] = [
  ...trunk,
  ...arm(-1, ['Bip001_L_Clavicle_07', 'Bip001_L_UpperArm_08', 'Bip001_L_Forearm_09', 'Bip001_L_Hand_010']),
  ...arm(1, ['Bip001_R_Clavicle_031', 'Bip001_R_UpperArm_032', 'Bip001_R_Forearm_033', 'Bip001_R_Hand_034']),
  ...leg(-1, ['Bip001_L_Thigh_057', 'Bip001_L_Calf_058', 'Bip001_L_Foot_059']),
  ...leg(1, ['Bip001_R_Thigh_061', 'Bip001_R_Calf_062', 'Bip001_R_Foot_063']),
];

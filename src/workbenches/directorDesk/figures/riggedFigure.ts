/*
 * Gives a skinned model its build and pose through its bones. `readRestPose` copies the untouched
 * bones once, and `applyRigBodyAndPose` starts from that copy on each call, so builds and poses
 * can follow one another without adding up. A build scales the skin of a part in its bone's own
 * space and moves the bones hanging on it to match. Bones are found by their names in the model's
 * file; one whose name isn't listed here keeps its resting turn.
 */
import {
  Bone,
  Euler,
  MathUtils,
  Matrix4,
  type Object3D,
  Quaternion,
  type Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three';
import type { BodyType, Vec3 } from '../records';
import { boneAngles, type PoseControls, type PoseJoint, pelvisOffset } from '../scene/rig';

/**
 * The bone table, the `body` joint and the shift of the pelvis must all mean the same bone.
 */
const pelvis = 'Bip001_Pelvis_03';

/** The bones that builds and poses change. Limbs have one on each side. */
const bones = {
  head: ['Bip001_Head_055'],
  neck: ['Bip001_Neck_06'],
  pelvis: [pelvis],
  spine: ['Bip001_Spine_04'],
  chest: ['Bip001_Spine1_05'],
  clavicle: ['Bip001_L_Clavicle_07', 'Bip001_R_Clavicle_031'],
  upperArm: ['Bip001_L_UpperArm_08', 'Bip001_R_UpperArm_032'],
  forearm: ['Bip001_L_Forearm_09', 'Bip001_R_Forearm_033'],
  hand: ['Bip001_L_Hand_010', 'Bip001_R_Hand_034'],
  thigh: ['Bip001_L_Thigh_057', 'Bip001_R_Thigh_061'],
  calf: ['Bip001_L_Calf_058', 'Bip001_R_Calf_062'],
  foot: ['Bip001_L_Foot_059', 'Bip001_R_Foot_063'],
} as const;

type Part = keyof typeof bones;

/**
 * The builds of the model: how much longer, deeper and wider each part is. Unlike the scale of a bone, these factors
 * don't scale the parts that hang on it: those are only moved.
 */
const builds: Record<BodyType, Partial<Record<Part, Vec3>>> = {
  mannequin: {},
  female: {
    head: [0.97, 0.96, 0.96],
    neck: [1, 0.86, 0.84],
    pelvis: [0.97, 1.02, 1.06],
    spine: [0.97, 0.86, 0.84],
    chest: [0.97, 1.02, 0.87],
    clavicle: [0.9, 0.9, 0.86],
    upperArm: [0.95, 0.82, 0.82],
    forearm: [0.95, 0.84, 0.84],
    hand: [0.92, 0.9, 0.85],
    thigh: [0.97, 1, 1],
    calf: [0.97, 0.92, 0.92],
    foot: [0.95, 0.92, 0.88],
  },
  broad: {
    head: [1.03, 1.04, 1.06],
    neck: [1, 1.2, 1.2],
    pelvis: [1, 1.22, 1.2],
    spine: [1.02, 1.36, 1.28],
    chest: [1.03, 1.24, 1.2],
    clavicle: [1.1, 1.1, 1.12],
    upperArm: [1.02, 1.24, 1.24],
    forearm: [1, 1.18, 1.18],
    hand: [1.04, 1.1, 1.1],
    thigh: [1.01, 1.2, 1.18],
    calf: [1, 1.16, 1.16],
    foot: [1.05, 1.05, 1.1],
  },
  muscular: {
    neck: [1, 1.25, 1.25],
    pelvis: [1.01, 1.06, 1.04],
    spine: [1.01, 1.08, 1.06],
    chest: [1.04, 1.22, 1.22],
    clavicle: [1.15, 1.15, 1.2],
    upperArm: [1.02, 1.34, 1.34],
    forearm: [1, 1.26, 1.26],
    hand: [1.06, 1.12, 1.1],
    thigh: [1.02, 1.2, 1.2],
    calf: [1.02, 1.2, 1.16],
    foot: [1.05, 1.05, 1.08],
  },
  slim: {
    head: [0.97, 0.95, 0.94],
    neck: [1, 0.84, 0.84],
    pelvis: [0.97, 0.82, 0.86],
    spine: [0.97, 0.8, 0.8],
    chest: [0.97, 0.84, 0.86],
    clavicle: [0.88, 0.85, 0.88],
    upperArm: [0.97, 0.78, 0.78],
    forearm: [0.97, 0.8, 0.8],
    hand: [0.97, 0.9, 0.85],
    thigh: [0.97, 0.8, 0.8],
    calf: [0.97, 0.82, 0.82],
    foot: [0.95, 0.95, 0.88],
  },
  teen: {
    head: [1.1, 1.1, 1.1],
    neck: [1, 0.9, 0.9],
    pelvis: [0.95, 0.88, 0.9],
    spine: [0.95, 0.86, 0.86],
    chest: [0.94, 0.88, 0.88],
    clavicle: [0.88, 0.88, 0.86],
    upperArm: [0.95, 0.84, 0.84],
    forearm: [0.95, 0.86, 0.86],
    thigh: [0.98, 0.88, 0.88],
    calf: [0.98, 0.9, 0.9],
  },
  child: {
    head: [1.4, 1.4, 1.4],
    neck: [0.7, 0.95, 0.95],
    pelvis: [0.95, 1, 0.96],
    spine: [0.95, 1.04, 0.98],
    chest: [0.9, 0.98, 0.9],
    clavicle: [0.9, 0.9, 0.84],
    upperArm: [0.86, 0.98, 0.98],
    forearm: [0.86, 1, 1],
    hand: [0.95, 1, 1],
    thigh: [0.86, 1.02, 1.02],
    calf: [0.86, 1.04, 1.04],
    foot: [1.05, 1.05, 1.1],
  },
  chibi: {
    head: [3.5, 3.8, 4.2],
    neck: [0.3, 1.3, 1.3],
    pelvis: [0.7, 1.2, 1.1],
    spine: [0.65, 1.25, 1.15],
    chest: [0.6, 1.1, 1],
    clavicle: [0.8, 0.9, 0.8],
    upperArm: [0.62, 1.2, 1.2],
    forearm: [0.62, 1.25, 1.25],
    hand: [1, 1.3, 1.4],
    thigh: [0.5, 1.2, 1.2],
    calf: [0.5, 1.25, 1.25],
    foot: [1.1, 1.15, 1.3],
  },
};

/**
 * The size of the whole figure, which the factors in `builds` don't cover. `applyRigBodyAndPose`
 * doesn't apply it, so that is left to the caller. A build without an entry, such as `slim`, has
 * 1.
 */
const figureScales: Partial<Record<BodyType, number>> = { teen: 0.88, child: 0.72, chibi: 0.56 };
export const figureScale = (bodyType: BodyType) => figureScales[bodyType] ?? 1;

/**
 * Shared by the bones without a factor, so it may be read but mustn't be changed.
 */
const unchanged = new Vector3(1, 1, 1);

/** The model rests with its arms off the body. These turns, in degrees, let them hang. */
const restingArms: Record<string, Vec3> = {
  Bip001_L_UpperArm_08: [0, 25, 0],
  Bip001_R_UpperArm_032: [0, -25, 0],
  Bip001_L_Forearm_09: [0, 0, 25],
  Bip001_R_Forearm_033: [0, 0, 25],
};

/**
 * The bone that each joint turns. No two joints may share a bone: turns are looked up by bone
 * name, so the later joint would replace the earlier one.
 */
const jointBones: Record<PoseJoint, string> = {
  body: pelvis,
  torso: bones.chest[0],
  head: bones.head[0],
  leftShoulder: bones.upperArm[0],
  rightShoulder: bones.upperArm[1],
  leftElbow: bones.forearm[0],
  rightElbow: bones.forearm[1],
  leftHand: bones.hand[0],
  rightHand: bones.hand[1],
  leftHip: bones.thigh[0],
  rightHip: bones.thigh[1],
  leftKnee: bones.calf[0],
  rightKnee: bones.calf[1],
  leftFoot: bones.foot[0],
  rightFoot: bones.foot[1],
};

export const isBone = (object: Object3D): object is Bone => object instanceof Bone;

/** The model's bones as they are in its file. Each build and pose starts from there. */
export interface RestPose {
  /**
   * The keys are the live bones, which later calls change. The values are copies and stay as they
   * were.
   */
  bones: ReadonlyMap<Object3D, Pick<Bone, 'position' | 'quaternion'>>;
  /** The matrices from the skin to the bones, by skeleton. */
  inverses: ReadonlyMap<Skeleton, readonly Matrix4[]>;
}

/**
 * Has to run before the first `applyRigBodyAndPose`, or an altered pose would be taken for the
 * resting one. The maps are keyed by this model's own objects, so a clone of the model needs a
 * rest pose of its own.
 */
export function readRestPose(root: Object3D): RestPose {
  const bones = new Map<Object3D, Pick<Bone, 'position' | 'quaternion'>>();
  const inverses = new Map<Skeleton, Matrix4[]>();
  root.traverse(object => {
    if (isBone(object)) {
      bones.set(object, { position: object.position.clone(), quaternion: object.quaternion.clone() });
    } else if (object instanceof SkinnedMesh) {
      const { skeleton } = object;
      // Several meshes can share a skeleton, whose matrices need copying only once.
      if (!inverses.has(skeleton))
        inverses.set(
          skeleton,
          skeleton.boneInverses.map(matrix => matrix.clone()),
        );
    }
  });
  return { bones, inverses };
}

/** Turns a bone about its own axes, on top of its earlier rotation. */
export function rotateBoneBy(bone: Object3D, [x, y, z]: Vec3): void {
  // Multiplying from the right is what makes the turn use the bone's own axes; from the left it
  // would use the parent's. The angles are in radians, and two turns in the other order give
  // another result.
  bone.quaternion.multiply(new Quaternion().setFromEuler(new Euler(x, y, z, 'XYZ')));
}

const inRadians = ([x, y, z]: Vec3): Vec3 => [
  MathUtils.degToRad(x),
  MathUtils.degToRad(y),
  MathUtils.degToRad(z),
];

/** Gives the model a build and a pose. */
export function applyRigBodyAndPose(rest: RestPose, bodyType: BodyType, controls: PoseControls): void {
  const build = Object.entries(builds[bodyType]) as [Part, Vec3][];
  // A part of the limbs gives the same factor to its left and right bone. `mannequin` has no
  // parts, so the map stays empty and nothing is scaled.
  const factors = new Map<string, Vector3>(
    build.flatMap(([part, factor]) => bones[part].map(name => [name, new Vector3(...factor)] as const)),
  );
  // These angles go to `rotateBoneBy` as they are, hence in radians, unlike `restingArms`.
  const turns = new Map(
    (Object.entries(jointBones) as [PoseJoint, string][]).map(([joint, name]) => [
      name,
      boneAngles(controls, joint),
    ]),
  );
  for (const [bone, { position, quaternion }] of rest.bones) {
    // A bone's position is measured from its parent, so the parent's factor applies and not its
    // own. Below a `chibi` thigh, with 0.5 along x, a bone at x = 10 moves to x = 5 and so stays
    // at the end of the shortened thigh.
    bone.position.copy(position).multiply(factors.get(bone.parent?.name ?? '') ?? unchanged);
    bone.quaternion.copy(quaternion);
    // Added after the scaling, so no factor changes the offset, and onto the resting position, so
    // repeated calls don't push the pelvis further.
    if (bone.name === pelvis) bone.position.z += pelvisOffset(controls);
    const arm = restingArms[bone.name];
    if (arm) rotateBoneBy(bone, inRadians(arm));
    // The pose's turn comes after the resting one, so an arm's angles count from where it hangs.
    const turn = turns.get(bone.name);
    if (turn) rotateBoneBy(bone, turn);
  }
  // Scales the skin without scaling the bones, whose scale would pass on to their children. The
  // factor stands left of the inverse, so a point is first brought into the bone's space and then
  // scaled along its axes: on a `slim` forearm, (10, 2, 2) becomes (9.7, 1.6, 1.6). Starting from
  // the copied matrices keeps the factors of earlier calls out.
  for (const [skeleton, inverses] of rest.inverses) {
    skeleton.boneInverses = inverses.map((inverse, index) => {
      // Inverses and bones of a skeleton go together by index.
      const factor = factors.get(skeleton.bones[index]?.name ?? '') ?? unchanged;
      return new Matrix4().makeScale(...factor.toArray()).multiply(inverse);
    });
  }
}

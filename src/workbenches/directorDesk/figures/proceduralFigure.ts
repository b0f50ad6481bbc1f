/*
 * Assembles a figure from simple shapes, with measures from the body preset and joint turns from
 * the controls. Small helpers make a node and place it in one call, so the builders of head,
 * hands, feet and body read as one nested tree. A turn belongs to a group whose origin is its
 * pivot, and what lies in the group follows it: a bent elbow takes forearm, wrist and hand along.
 * The two materials are shared between figures, so changing or disposing of one here reaches the
 * others too.
 */
import {
  type BufferGeometry,
  CapsuleGeometry,
  CylinderGeometry,
  Group,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
} from 'three';
import type { Vec3 } from '../records';
import { jointAngle, type PoseControls, proceduralJoints } from '../scene/rig';
import { bodyPresetOf, type Proportions } from './bodyPresets';

/** The material of parts that take the figure's colour. */
const skin = new MeshStandardMaterial({ name: 'body', metalness: 0.04, roughness: 0.74 });
/** The material of eyes, mouth and seams, which keep their own colour. */
const feature = new MeshStandardMaterial({
  name: 'feature',
  color: '#070A0F',
  metalness: 0.02,
  roughness: 0.82,
});

/**
 * Where a node lies in its parent, with `turn` in radians. What is left out keeps the default of
 * three.js: the parent's origin, no turn, full size.
 */
interface Placement {
  name?: string;
  at?: Vec3;
  turn?: Vec3;
  scale?: Vec3;
}

/**
 * Changes the given node and answers with that same node, so that calls can be nested.
 */
const place = <Node extends Object3D>(node: Node, { name = '', at, turn, scale }: Placement): Node => {
  node.name = name;
  if (at) node.position.set(...at);
  if (turn) node.rotation.set(...turn);
  if (scale) node.scale.set(...scale);
  return node;
};

const shape = (geometry: BufferGeometry, placement: Placement, material = skin) =>
  place(new Mesh(geometry, material), placement);

/**
 * `add` answers with the group itself, so the result is the placed group. Its turn and scale also
 * apply to the children.
 */
const group = (placement: Placement, ...children: Object3D[]) =>
  place(new Group(), placement).add(...children);

/**
 * `across` and `down` count segments. Small parts such as the eyes ask for fewer, the head for
 * more.
 */
const ball = (radius: number, placement: Placement, across = 18, down = 18, material = skin) =>
  shape(new SphereGeometry(radius, across, down), placement, material);

/**
 * `length` is the straight part alone; the round ends add a radius each. With radius 0.1 and
 * length 0.3 the capsule is 0.5 high, so `hanging` lowers its centre by 0.25 to bring the top to
 * the joint.
 */
const capsule = (radius: number, length: number, placement: Placement, caps = 12, around = 22) =>
  shape(new CapsuleGeometry(radius, length, caps, around), placement);

/** The capsule of a limb, hanging from its joint. */
const hanging = (radius: number, length: number) =>
  capsule(radius, length, { at: [0, -(0.5 * length + radius), 0] });

/**
 * A ring around the trunk that follows its oval. A torus is made standing upright, and the quarter
 * turn lays it flat. The scale takes effect before the turn, so the factor in y ends up as depth:
 * with radius 0.2, x 1, z 0.7 and `widest` 0.9 the ring reaches 0.18 to the side and 0.126 to the
 * front. The scale's x mustn't be 0, as z is divided by it.
 */
const seam = (name: string, y: number, radius: number, [x, , z]: Vec3, widest: number, thin: number) =>
  shape(
    new TorusGeometry(radius * x * widest, thin, 8, 40),
    { name, at: [0, y, 0], turn: [Math.PI / 2, 0, 0], scale: [1, z / x, 1] },
    feature,
  );

/**
 * The group's origin is the centre of the head, so the head turns about that point and not about
 * the neck. Features are placed in fractions of the radius to keep their places on heads of other
 * sizes.
 */
function buildHead(p: Proportions, y: number, turn: Vec3): Group {
  const r = p.headRadius;
  // Eyes, nose and mouth start a little before the centre of the muzzle, or they would sink into
  // it. The front is towards positive z.
  const faceZ = p.faceOffsetZ + 0.08 * r;
  const eye = (name: string, side: number) =>
    ball(
      p.eyeRadius,
      { name, at: [side * 0.26 * r, 0.16 * r, faceZ], scale: [1, 0.58, 0.32] },
      10,
      8,
      feature,
    );
  return group(
    { at: [0, y, 0], turn },
    ball(r, { name: 'humanoid-head', scale: p.headScale }, 28, 24),
    ball(
      0.38 * r,
      { name: 'humanoid-face-muzzle', at: [0, -0.08 * r, p.faceOffsetZ], scale: [0.7, 0.52, 0.25] },
      16,
      12,
    ),
    eye('humanoid-left-eye', -1),
    eye('humanoid-right-eye', 1),
    ball(
      0.11 * r,
      { name: 'humanoid-nose', at: [0, -0.04 * r, faceZ + 0.05 * r], scale: p.noseScale },
      12,
      10,
    ),
    ball(
      0.12 * r,
      { name: 'humanoid-mouth', at: [0, -0.24 * r, faceZ + 0.025 * r], scale: p.mouthScale },
      12,
      8,
      feature,
    ),
  );
}

/**
 * `s` is the sign of x on that side, negative on the left. Multiplying by it mirrors a sideways
 * offset or a turn about z.
 */
type Side = { name: 'left' | 'right'; s: -1 | 1 };
const sides: readonly Side[] = [
  { name: 'left', s: -1 },
  { name: 'right', s: 1 },
];

/**
 * Only the thumb differs between the hands: its offset and its tilt change sign with `s`, which
 * puts it on the outer side. `handScale` lies on the group, so it also scales the distances
 * between the parts.
 */
function buildHand({ handRadius: r, handScale }: Proportions, { name, s }: Side, at: Vec3): Group {
  return group(
    { at, scale: handScale },
    ball(r, { name: `humanoid-${name}-hand` }),
    capsule(
      0.24 * r,
      0.62 * r,
      {
        name: `humanoid-${name}-thumb`,
        at: [s * 0.76 * r, -0.12 * r, 0.36 * r],
        turn: [0.18, 0, s * 0.72],
        scale: [0.58, 0.85, 0.52],
      },
      8,
      12,
    ),
    capsule(
      0.34 * r,
      0.7 * r,
      {
        name: `humanoid-${name}-fingers`,
        at: [0, -0.44 * r, 0.22 * r],
        turn: [0.18, 0, 0],
        scale: [1.12, 0.56, 0.48],
      },
      8,
      12,
    ),
  );
}

function buildFoot({ footRadius: r, footLength, footScale }: Proportions, { name }: Side, at: Vec3): Group {
  // The axes mean different things for the two parts. The foot's capsule is laid forward by a
  // quarter turn, so y scales its length and z its height. The toe cap isn't turned, so there y is
  // height and z is depth.
  const [x, y, z] = footScale;
  return group(
    { at },
    capsule(
      r,
      footLength,
      { name: `humanoid-${name}-foot`, turn: [Math.PI / 2, 0, 0], scale: footScale },
      12,
      18,
    ),
    ball(
      r,
      {
        name: `humanoid-${name}-toe-cap`,
        at: [0, -0.04 * r, 0.48 * footLength],
        scale: [0.92 * x, 0.72 * y, 0.48 * z],
      },
      16,
      12,
    ),
  );
}

/**
 * Builds a figure from capsules and balls. It needs no file, so it replaces a rigged figure that couldn't be loaded.
 */
export function buildProceduralFigure(bodyType: unknown, controls: PoseControls = {}): Group {
  // Angles below are read with the preset's `id`, since the argument may be anything.
  const { bodyType: id, proportions: p } = bodyPresetOf(bodyType);
  const { turned, bent, mirrored } = proceduralJoints;
  // A positive turn about x would swing a hanging limb backwards, so the pitch is negated:
  // positive angles lift the limb to the front.
  const limb = (joint: 'leftShoulder' | 'rightShoulder' | 'leftHip' | 'rightHip'): Vec3 => [
    -jointAngle(controls, `${joint}.pitch`, id),
    jointAngle(controls, `${joint}.twist`, id),
    jointAngle(controls, `${joint}.spread`, id),
  ];
  const jointScale: Vec3 = [p.jointRadiusScale, p.jointRadiusScale, p.jointRadiusScale];
  const joint = (radius: number, at: Vec3) => ball(radius, { name: 'humanoid-joint', at, scale: jointScale });

  // Heights build on each other from the hips up, so their order matters. Each adds the halves of
  // two neighbours' straight parts and a bit of a radius. As that is less than the round ends take
  // up, neighbours overlap and leave no gap. With hips at 1, pelvis radius 0.1 and lower torso
  // 0.2, the abdomen's centre is at 1 + 0.06 + 0.1 = 1.16.
  const abdomenY = p.hipY + 0.6 * p.pelvisRadius + 0.5 * p.torsoLowerHeight;
  const chestY = abdomenY + 0.5 * p.torsoLowerHeight + 0.5 * p.torsoUpperHeight + 0.1 * p.torsoUpperRadius;
  const neckY = chestY + 0.5 * p.torsoUpperHeight + 0.5 * p.neckHeight + 0.2 * p.torsoUpperRadius;
  const headY = neckY + 0.5 * p.neckHeight + 0.75 * p.headRadius;
  const shoulderY = chestY + 0.16 * p.torsoUpperHeight + 0.4 * p.shoulderRadius;
  // Distances from one joint's centre down to the next. An upper arm of length 0.25 and radius
  // 0.05 with an elbow of 0.04 gives 0.34. The arm's capsule ends at 0.35, inside the elbow's
  // ball, which closes the bend.
  const elbowDrop = p.upperArmLength + p.upperArmRadius + p.elbowRadius;
  const wristDrop = p.forearmLength + p.forearmRadius + p.wristRadius;
  const kneeDrop = p.thighLength + p.thighRadius + p.kneeRadius;
  const ankleDrop = p.calfLength + p.calfRadius + p.ankleRadius;

  // The elbow's group lies inside the shoulder's, so a shoulder turn moves the forearm but an
  // elbow turn leaves the upper arm alone. The hand gets no turn of its own here, nor does the
  // foot in `leg`.
  const arm = (side: Side) =>
    group(
      {
        at: [side.s * p.shoulderWidth, shoulderY - 0.55 * p.shoulderRadius, 0],
        turn: limb(`${side.name}Shoulder`),
      },
      hanging(p.upperArmRadius, p.upperArmLength),
      group(
        { at: [0, -elbowDrop, 0], turn: mirrored(bent(controls, `${side.name}Elbow`, id)) },
        joint(p.elbowRadius, [0, 0, 0]),
        hanging(p.forearmRadius, p.forearmLength),
        joint(p.wristRadius, [0, -wristDrop, 0]),
        buildHand(p, side, [0, -(wristDrop + p.handRadius + 0.05), 0.02]),
      ),
    );
  const leg = (side: Side) =>
    group(
      { at: [side.s * p.legSpread, p.hipY - 0.35 * p.pelvisRadius, 0], turn: limb(`${side.name}Hip`) },
      hanging(p.thighRadius, p.thighLength),
      group(
        { at: [0, -kneeDrop, 0], turn: bent(controls, `${side.name}Knee`, id) },
        joint(p.kneeRadius, [0, 0, 0]),
        hanging(p.calfRadius, p.calfLength),
        joint(p.ankleRadius, [0, -ankleDrop, 0]),
        buildFoot(p, side, [0, -(ankleDrop + p.footRadius + 0.045), 0.74 * p.footRadius]),
      ),
    );

  // The legs lie beside the torso's group, not in it, so a torso turn moves chest, pelvis, head
  // and arms but no leg. Neither group has an offset: body and torso both turn about the figure's
  // origin.
  return group(
    { name: `procedural-${id}`, turn: mirrored(turned(controls, 'body', id)) },
    group(
      { turn: mirrored(turned(controls, 'torso', id)) },
      capsule(
        p.torsoUpperRadius,
        p.torsoUpperHeight,
        { name: 'humanoid-chest', at: [0, chestY, 0], scale: p.torsoUpperScale },
        18,
        28,
      ),
      seam(
        'humanoid-chest-seam',
        chestY - 0.38 * p.torsoUpperHeight,
        p.torsoUpperRadius,
        p.torsoUpperScale,
        0.78,
        Math.max(0.028 * p.torsoUpperRadius, 0.006),
      ),
      capsule(
        p.torsoLowerRadius,
        p.torsoLowerHeight,
        { name: 'humanoid-abdomen', at: [0, abdomenY, 0], scale: p.torsoLowerScale },
        16,
        24,
      ),
      seam(
        'humanoid-waist-seam',
        abdomenY - 0.46 * p.torsoLowerHeight,
        p.torsoLowerRadius,
        p.torsoLowerScale,
        0.92,
        Math.max(0.026 * p.torsoLowerRadius, 0.005),
      ),
      ball(p.pelvisRadius, { name: 'humanoid-pelvis', at: [0, p.hipY, 0], scale: p.pelvisScale }, 24, 20),
      shape(new CylinderGeometry(0.9 * p.neckRadius, p.neckRadius, p.neckHeight, 18), {
        name: 'humanoid-neck',
        at: [0, neckY, 0],
      }),
      buildHead(p, headY, turned(controls, 'head', id)),
      ...sides.map(({ s }) => joint(p.shoulderRadius, [s * 0.86 * p.shoulderWidth, shoulderY, 0])),
      ...sides.map(arm),
    ),
    ...sides.map(({ s }) =>
      joint(1.08 * p.thighRadius, [s * p.legSpread, p.hipY - 0.15 * p.pelvisRadius, 0]),
    ),
    ...sides.map(leg),
  );
}

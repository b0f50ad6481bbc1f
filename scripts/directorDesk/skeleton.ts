import { Matrix4, Quaternion, Vector3 } from 'three';

/** The figure's bones are measured in inches, below a node that stands upright. */
const inch = 0.0254;

const degrees = Math.PI / 180;
const turn = (x: number, z: number) =>
  new Matrix4().makeRotationZ(z * degrees).multiply(new Matrix4().makeRotationX(x * degrees));

export interface Bone {
  name: string;
  parent?: string;
  /** The limb's frame: its joint, and how it is turned against a limb that hangs down. */
  frame: Matrix4;
  /** Leads from the bone's own axes to the model's. */
  world: Matrix4;
}

/** X up, Y forward, Z to +X. */
const upright = new Matrix4().makeBasis(new Vector3(0, 1, 0), new Vector3(0, 0, 1), new Vector3(1, 0, 0));
/** X up, Y back, Z to −X. */
const legs = new Matrix4().makeBasis(new Vector3(0, 1, 0), new Vector3(0, 0, -1), new Vector3(-1, 0, 0));

export const bones = new Map<string, Bone>();

function add(
  name: string,
  parent: string | undefined,
  joint: Vector3,
  rotation = new Matrix4(),
  axes = upright,
) {
  const frame = new Matrix4().setPosition(joint).multiply(rotation);
  const world = frame
    .clone()
    .multiply(axes)
    .scale(new Vector3(inch, inch, inch));
  bones.set(name, { name, parent, frame, world });
  return frame;
}

const below = (frame: Matrix4, length: number) => new Vector3(0, -length, 0).applyMatrix4(frame);

add('Bip001_Pelvis_03', undefined, new Vector3(0, 0.98, 0));
add('Bip001_Spine_04', 'Bip001_Pelvis_03', new Vector3(0, 1.07, 0));
add('Bip001_Spine1_05', 'Bip001_Spine_04', new Vector3(0, 1.2, 0));
add('Bip001_Neck_06', 'Bip001_Spine1_05', new Vector3(0, 1.52, -0.01));
add('Bip001_Head_055', 'Bip001_Neck_06', new Vector3(0, 1.62, 0));

/** Arms rest 25° off the body, forearms 25° forward. */
for (const [side, s, clavicle, upper, forearm, hand] of [
  ['L', -1, '07', '08', '09', '010'],
  ['R', 1, '031', '032', '033', '034'],
] as const) {
  add(`Bip001_${side}_Clavicle_${clavicle}`, 'Bip001_Spine1_05', new Vector3(s * 0.04, 1.47, 0));
  const arm = turn(0, s * 25);
  const shoulder = add(
    `Bip001_${side}_UpperArm_${upper}`,
    `Bip001_${side}_Clavicle_${clavicle}`,
    new Vector3(s * 0.186, 1.452, -0.005),
    arm,
  );
  const bent = turn(-25, s * 25);
  const elbow = add(
    `Bip001_${side}_Forearm_${forearm}`,
    `Bip001_${side}_UpperArm_${upper}`,
    below(shoulder, 0.29),
    bent,
  );
  add(`Bip001_${side}_Hand_${hand}`, `Bip001_${side}_Forearm_${forearm}`, below(elbow, 0.255), bent);
}

for (const [side, s, thigh, calf, foot] of [
  ['L', -1, '057', '058', '059'],
  ['R', 1, '061', '062', '063'],
] as const) {
  const hip = add(
    `Bip001_${side}_Thigh_${thigh}`,
    'Bip001_Pelvis_03',
    new Vector3(s * 0.092, 0.93, 0),
    undefined,
    legs,
  );
  const knee = add(
    `Bip001_${side}_Calf_${calf}`,
    `Bip001_${side}_Thigh_${thigh}`,
    below(hip, 0.43),
    undefined,
    legs,
  );
  add(`Bip001_${side}_Foot_${foot}`, `Bip001_${side}_Calf_${calf}`, below(knee, 0.42), undefined, legs);
}

/** The node above the pelvis: its Z points up. */
export const rootMatrix = new Matrix4().makeRotationX(-90 * degrees).scale(new Vector3(inch, inch, inch));

/** A bone's place in its parent's frame. */
export function localPlace({ parent, world }: Bone) {
  const above = parent ? (bones.get(parent) as Bone).world : rootMatrix;
  const place = { position: new Vector3(), rotation: new Quaternion(), scale: new Vector3() };
  above.clone().invert().multiply(world).decompose(place.position, place.rotation, place.scale);
  return place;
}

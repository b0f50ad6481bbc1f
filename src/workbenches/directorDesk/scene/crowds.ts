/*
 * Treats the characters that share a crowd id as one body. The crowd has no transform of its own
 * here: it is worked out from the members each time, and a change to it is turned into a
 * difference that is applied to each member. Label and colour are likewise written to every
 * member.
 */
import { addVectors, mapAxes, roundVector, subtractVectors } from '../document/vectors';
import type { DirectorDeskProject, DirectorObject, DirectorTransform, Vec3 } from '../records';
import { turnAboutAxes } from './anchors';
import { changeObjects, withoutEmptyScale } from './objects';

type Desk = DirectorDeskProject;

/** Whether an object belongs to the crowd. */
export const isMemberOf = (crowdId: string) => (object: DirectorObject) =>
  object.kind === 'character' && object.crowdId === crowdId;

/** The transform of a crowd as one thing: in the centre of its members, turned and scaled as the first of them. */
export function getCrowdAnchorTransform(
  objects: readonly DirectorObject[],
  crowdId: string,
): DirectorTransform | null {
  const members = objects.filter(isMemberOf(crowdId));
  const [first] = members;
  // Without members there is no centre, and the division below would be by zero. Callers must
  // handle null.
  if (!first) return null;
  const sum = members.reduce<Vec3>(
    (total, { transform }) => addVectors(total, transform.position),
    [0, 0, 0],
  );
  const { rotation, scale } = first.transform;
  return { position: roundVector(sum.map(value => value / members.length)), rotation, scale };
}

/** Moves, turns and scales a whole crowd about its centre. */
export function updateCrowdTransform(desk: Desk, crowdId: string, parts: Partial<DirectorTransform>): Desk {
  const anchor = getCrowdAnchorTransform(desk.project.objects, crowdId);
  if (!anchor) return desk;
  const next = { ...anchor, ...withoutEmptyScale(parts) };
  // The difference of the Euler angles, axis by axis. If the first member stands at 0.5 about y
  // and 0.8 is asked for, every member's y angle grows by 0.3.
  const turn = subtractVectors(next.rotation, anchor.rotation);
  // Growth is a ratio, so members keep their proportions: going from 2 to 3 gives 1.5, and a
  // member of scale 4 becomes 6. An axis whose scale is 0 has no ratio and stays as it is.
  const growth = mapAxes(next.scale, (value, axis) =>
    anchor.scale[axis] === 0 ? 1 : value / anchor.scale[axis],
  );
  const grow = (vector: Vec3) => mapAxes(vector, (value, axis) => value * growth[axis]);
  return changeObjects(desk, isMemberOf(crowdId), member => {
    const { position, rotation, scale } = member.transform;
    // The distance from the old centre is stretched first and turned afterwards. With uneven
    // growth the other order would stretch along different directions.
    const offset = turnAboutAxes(grow(subtractVectors(position, anchor.position)), turn);
    return {
      ...member,
      transform: {
        position: roundVector(addVectors(next.position, offset)),
        rotation: roundVector(addVectors(rotation, turn)),
        scale: roundVector(grow(scale)),
      },
    };
  });
}

/**
 * The number is the first member's new scale, not a factor. With members of scale 1 and 2, a value
 * of 3 gives 3 and 6.
 */
export const updateCrowdUniformScale = (desk: Desk, crowdId: string, scale: number): Desk =>
  updateCrowdTransform(desk, crowdId, { scale: [scale, scale, scale] });

export const updateCrowdLabel = (desk: Desk, crowdId: string, crowdLabel: string): Desk =>
  changeObjects(desk, isMemberOf(crowdId), member => ({ ...member, crowdLabel }));

export const updateCrowdColor = (desk: Desk, crowdId: string, color: string): Desk =>
  changeObjects(desk, isMemberOf(crowdId), member => ({ ...member, color }));

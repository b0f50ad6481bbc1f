import { type Point, toDegrees } from '../../geometry/points';

const RESIZE_CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'];

/** For a handle that moves along this angle, in degrees clockwise from the right. */
export const edgeCursor = (angle: number) => RESIZE_CURSORS.at(Math.round(angle / 45) % 4);

/** The signs say on which side of the unturned box the corner is seen. */
export const cornerCursor = (signs: Point, rotation: number) =>
  edgeCursor(toDegrees(Math.atan2(signs.y, signs.x)) + rotation);

/*
 * Turns a drag of a mask handle into the params that it changes. Each result is computed from the
 * params at the press and the whole distance since then, so repeated updates during one drag don't
 * add up. Box masks handle edges, corners and scale here and pass other handles on to the base
 * update. Pixel distances become shares of the element's size through the bounds, while feather
 * stays in its own units.
 */
import { distanceBetween, type Point, rotatePoint, toDegrees, toRadians } from '../geometry/points';
import type { BaseMaskParams, ShapeMaskParams } from '../model/masks';
import { clamp } from '../model/numbers';
import { centerOnCanvas, shareOf, wrapDegrees } from './maskFrame';
import { MAX_MASK_FEATHER, MIN_MASK_SIZE } from './maskParams';
import type { MaskDrag, MaskSide } from './records';

/** Canvas pixels per unit of feather: half of the ramp lies outside the edge, and the handle keeps beyond it. */
export const FEATHER_HANDLE_SCALE = 0.5;

/**
 * The outward direction of each side along its axis, with y growing downwards as on a canvas.
 */
export const SIDE_SIGNS: Record<MaskSide, number> = { left: -1, right: 1, top: -1, bottom: 1 };

export const atLeastMinSize = (size: number): number => Math.max(MIN_MASK_SIZE, size);

type Drag = MaskDrag<BaseMaskParams>;

const pressOf = (drag: Drag): Point => ({ x: drag.startCanvasX, y: drag.startCanvasY });

export function pointerOf(drag: Drag): Point {
  return { x: drag.startCanvasX + drag.deltaX, y: drag.startCanvasY + drag.deltaY };
}

export function featherFromDrag({
  startFeather,
  deltaX,
  deltaY,
  directionX,
  directionY,
}: Record<'startFeather' | 'deltaX' | 'deltaY' | 'directionX' | 'directionY', number>): { feather: number } {
  // The dot product keeps just the movement along the direction, which must have length 1. Ten
  // pixels outwards give 10 / 0.5 = 20 more feather, and sideways movement gives none.
  const change = (deltaX * directionX + deltaY * directionY) / FEATHER_HANDLE_SCALE;
  return { feather: clamp(startFeather + change, 0, MAX_MASK_FEATHER) };
}

function rotationFromDrag(drag: Drag): number {
  const center = centerOnCanvas(drag.startParams, drag.bounds);
  const angleOf = ({ x, y }: Point) => toDegrees(Math.atan2(y - center.y, x - center.x));
  // Only the angle between press and pointer counts, so the mask doesn't jump when the press is
  // off the handle's middle. From (-10, -10) to (-10, 10) around the centre the angles are -135
  // and 135, which turns the mask by 270 degrees. Wrapping also absorbs the jump of `atan2` at
  // 180.
  return wrapDegrees(drag.startParams.rotation + angleOf(pointerOf(drag)) - angleOf(pressOf(drag)));
}

/** Grows with the pointer's distance from the mask's centre. */
export function scaleFromDrag(drag: MaskDrag<BaseMaskParams & { scale?: number }>): { scale: number } {
  const center = centerOnCanvas(drag.startParams, drag.bounds);
  const atPress = distanceBetween(center, pressOf(drag));
  // A press exactly on the centre has no distance to compare with, so the scale stays as it was.
  const ratio = atPress === 0 ? 1 : distanceBetween(center, pointerOf(drag)) / atPress;
  return { scale: atLeastMinSize((drag.startParams.scale ?? 1) * ratio) };
}

/** Moving, turning and feathering, which every mask has. `featherSide` is where its handle sits, unturned. */
export function computeBaseMaskUpdate(
  drag: Drag,
  featherSide: Point = { x: 0, y: 1 },
): Partial<BaseMaskParams> {
  const { startParams, deltaX, deltaY, bounds } = drag;
  switch (drag.handleId.kind) {
    case 'position':
      return {
        centerX: startParams.centerX + shareOf(deltaX, bounds.width),
        centerY: startParams.centerY + shareOf(deltaY, bounds.height),
      };
    case 'rotation':
      return { rotation: rotationFromDrag(drag) };
    case 'feather': {
      // The handle turns with the mask: at 90 degrees the default side, below, has become the
      // left, (-1, 0).
      const { x, y } = rotatePoint(featherSide, toRadians(startParams.rotation));
      return featherFromDrag({
        startFeather: startParams.feather,
        deltaX,
        deltaY,
        directionX: x,
        directionY: y,
      });
    }
    default:
      return {};
  }
}

/** The box stays centred, so opposite edges move together. Deltas count along the mask's own axes, as its handles lie. */
export function computeBoxMaskParamUpdate(drag: MaskDrag<ShapeMaskParams>): Partial<ShapeMaskParams> {
  const { handleId, bounds } = drag;
  const { width, height, rotation } = drag.startParams;
  // Turning the movement back by the mask's rotation lets the cases below treat the box as
  // upright.
  const { x: deltaX, y: deltaY } = rotatePoint({ x: drag.deltaX, y: drag.deltaY }, -toRadians(rotation));

  switch (handleId.kind) {
    case 'edge': {
      // Doubled because the opposite edge moves as well. Pulling the right edge by 10 in an
      // element 200 wide adds 20 / 200 = 0.1 to the width.
      const growth = 2 * SIDE_SIGNS[handleId.side];
      return handleId.side === 'left' || handleId.side === 'right'
        ? { width: atLeastMinSize(width + shareOf(growth * deltaX, bounds.width)) }
        : { height: atLeastMinSize(height + shareOf(growth * deltaY, bounds.height)) };
    }
    case 'corner': {
      const across = width * bounds.width;
      const down = height * bounds.height;
      const diagonal = Math.hypot(across, down);
      // The pull is added once to the full sides, not twice as for an edge. With a box of 100 by
      // 50, moving the bottom left corner by (50, -25) leaves 50 by 25, a ratio of 0.5. Both sides
      // take that ratio, so the proportions hold until one reaches the least size.
      const dragged = Math.hypot(
        across + SIDE_SIGNS[handleId.corner.x] * deltaX,
        down + SIDE_SIGNS[handleId.corner.y] * deltaY,
      );
      const ratio = diagonal === 0 ? 1 : dragged / diagonal;
      return { width: atLeastMinSize(width * ratio), height: atLeastMinSize(height * ratio) };
    }
    case 'scale':
      return scaleFromDrag(drag);
    default:
      return computeBaseMaskUpdate(drag);
  }
}

/*
 * Adjusts proposed mask params so that a mask snaps to its element while it is dragged. Params are
 * converted to pixels from the element's centre, given to the general snapping functions, and
 * converted back to shares. All paths end in `snapped`, which merges the adjusted values into the
 * proposal and moves the guide lines to canvas coordinates. Box masks have separate entries for
 * moving and resizing; turning goes through `snapBaseMask`.
 */
import type { Size } from '../geometry/points';
import {
  type SnapLine,
  snapAxisScale,
  snapPosition,
  snapRotation,
  snapUniformScale,
} from '../geometry/snapping';
import type { BaseMaskParams, ShapeMaskParams } from '../model/masks';
import { atLeastMinSize } from './maskDrags';
import { centerFromOffset, centerOffset, wrapDegrees } from './maskFrame';
import type { MaskSnap, MaskSnapRequest } from './records';

// A mask snaps to its element's centre and edges, not to the canvas.

type Proposal<Params> = Omit<MaskSnapRequest<Params>, 'handleId' | 'startParams'>;

/** The proposal with the snapped values, and the lines moved from the element's centre to the canvas's. */
function snapped<Params>(
  { proposedParams, bounds, canvasSize }: Proposal<Params>,
  values: Partial<ShapeMaskParams> = {},
  lines: SnapLine[] = [],
): MaskSnap<Params> {
  // Lines arrive measured from the element's centre and leave measured from the canvas's. With the
  // element's centre at x 300 on a canvas 1000 wide, the vertical shift is 300 - 500 = -200.
  const shift = { vertical: bounds.cx - canvasSize.width / 2, horizontal: bounds.cy - canvasSize.height / 2 };
  return {
    params: { ...proposedParams, ...values },
    activeLines: lines.map(({ type, position }) => ({ type, position: position + shift[type] })),
  };
}

/**
 * Passing the element's bounds as `canvasSize` is what makes the general functions snap to the
 * element.
 */
function inElement({ proposedParams, bounds, snapThreshold }: Proposal<BaseMaskParams>) {
  const position = centerOffset(proposedParams, bounds);
  return { position, rotation: proposedParams.rotation, canvasSize: bounds, snapThreshold };
}

function snapCenter<Params extends BaseMaskParams>(
  request: Proposal<Params>,
  elementSize: Size,
): MaskSnap<Params> {
  const { position, ...box } = inElement(request);
  const { snappedPosition, activeLines } = snapPosition({ ...box, proposedPosition: position, elementSize });
  // The snapped position is in pixels, so it is turned back into shares of the element before it
  // joins the params.
  return snapped(request, centerFromOffset(snappedPosition, request.bounds), activeLines);
}

/** Snaps a move or a turn of a mask of that size in canvas pixels, and leaves other drags as they are. */
export function snapBaseMask<Params extends BaseMaskParams>(
  request: MaskSnapRequest<Params>,
  size: Size,
): MaskSnap<Params> {
  if (request.handleId.kind === 'position') return snapCenter(request, size);
  // Feather and other handles keep the proposed values and show no guides.
  if (request.handleId.kind !== 'rotation') return snapped(request);
  const { snappedRotation } = snapRotation({ proposedRotation: request.proposedParams.rotation });
  // Snapping may land on a full turn, which wrapping stores as 0. A turn draws no guide lines.
  return snapped(request, { rotation: wrapDegrees(snappedRotation) });
}

/** For the scale handle at the bottom right corner of a mask that has `base` as its size at scale 1. */
export function snapMaskScale<Params extends BaseMaskParams & { scale?: number }>(
  request: Proposal<Params>,
  base: Size,
): MaskSnap<Params> {
  const { snappedScale, activeLines } = snapUniformScale({
    ...inElement(request),
    proposedScale: request.proposedParams.scale ?? 1,
    baseWidth: base.width,
    baseHeight: base.height,
    preferredEdges: { right: true, bottom: true },
  });
  // Snapping could shrink the mask below the least size, so the limit is applied again.
  return snapped(request, { scale: atLeastMinSize(snappedScale) }, activeLines);
}

/** In canvas pixels. */
export function boxMaskSize(
  { width, height, scale = 1 }: Pick<ShapeMaskParams, 'width' | 'height' | 'scale'>,
  bounds: Size,
): Size {
  return { width: width * scale * bounds.width, height: height * scale * bounds.height };
}

export function snapBoxMaskPosition(request: Proposal<ShapeMaskParams>): MaskSnap<ShapeMaskParams> {
  return snapCenter(request, boxMaskSize(request.proposedParams, request.bounds));
}

export function snapBoxMaskResize(request: MaskSnapRequest<ShapeMaskParams>): MaskSnap<ShapeMaskParams> {
  const { handleId, startParams, proposedParams, bounds } = request;
  // These are divisors below, so the least size keeps a stored width or height of 0 from giving an
  // infinite scale.
  const start = { width: atLeastMinSize(startParams.width), height: atLeastMinSize(startParams.height) };
  const base = boxMaskSize(start, bounds);
  const box = { ...inElement(request), baseWidth: base.width, baseHeight: base.height };

  switch (handleId.kind) {
    case 'edge': {
      const isAcross = handleId.side === 'left' || handleId.side === 'right';
      // The resize is expressed as a scale of the starting box, with 1 on the axis that isn't
      // dragged. A width going from 0.5 to 0.98 is a scale of 1.96; in an element 200 wide its
      // edge lies at 98 from the centre. A threshold of 4 takes it to 100, so the scale becomes 2
      // and the width 1.
      const { x, y } = snapAxisScale({
        ...box,
        proposedScaleX: isAcross ? proposedParams.width / start.width : 1,
        proposedScaleY: isAcross ? 1 : proposedParams.height / start.height,
        preferredEdges: { [handleId.side]: true },
      });
      // Only the dragged side's value and guides are used, so the other side keeps its proposed
      // size.
      return isAcross
        ? snapped(request, { width: atLeastMinSize(start.width * x.snappedScale) }, x.activeLines)
        : snapped(request, { height: atLeastMinSize(start.height * y.snappedScale) }, y.activeLines);
    }
    case 'corner': {
      // The width's ratio stands for both sides, as a corner drag scales them alike. Both are then
      // derived from the starting size, which keeps the proportions after snapping.
      const { snappedScale, activeLines } = snapUniformScale({
        ...box,
        proposedScale: proposedParams.width / start.width,
        preferredEdges: { [handleId.corner.x]: true, [handleId.corner.y]: true },
      });
      const width = atLeastMinSize(start.width * snappedScale);
      return snapped(request, { width, height: atLeastMinSize(start.height * snappedScale) }, activeLines);
    }
    case 'scale':
      return snapMaskScale(request, base);
    // Moves and turns aren't resizes, so their proposal passes through unchanged.
    default:
      return snapped(request);
  }
}

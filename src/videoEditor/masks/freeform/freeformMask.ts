/*
 * Defines the mask drawn point by point as a path: its handles, overlays, drag updates, snapping
 * and rendering. Everything depends on whether the path is closed. While it is open, only the line
 * and its points are shown, and nothing is masked; once closed, it also gets box handles, strips
 * that catch presses on its segments, and snapping by size. Params hold the path relative to the
 * mask's centre, and each step places it in the current bounds before using it.
 */
import type { Size } from '../../geometry/points';
import type { FreeformMaskParams } from '../../model/masks';
import { alignStroke } from '../alignStroke';
import { buildBoxMaskHandles } from '../boxControls';
import { MASK_CURSORS } from '../cursors';
import { computeBaseMaskUpdate, pointerOf } from '../maskDrags';
import { canvasBounds, shareOf } from '../maskFrame';
import { CENTER_PARAMS, DEFAULT_MASK_PARAMS, ROTATION_PARAM, SCALE_PARAM } from '../maskParams';
import { snapBaseMask } from '../maskSnapping';
import type {
  MaskBehaviour,
  MaskBounds,
  MaskCanvas,
  MaskControls,
  MaskDrag,
  MaskHandle,
  MaskOverlay,
} from '../records';
import { placePath } from './editPath';
import {
  buildFreeformFillPath,
  buildFreeformPathData,
  canvasToPath,
  listFreeformSegments,
  projectFreeformPath,
} from './pathGeometry';

/** The unseen strip along the outline that catches presses, in screen pixels. */
export const FREEFORM_HIT_STRIP_WIDTH = 12;

/** In canvas pixels, scaled but not turned; null while the path is open. */
function closedPathSize(params: FreeformMaskParams, bounds: MaskBounds): Size | null {
  // Projected with no rotation, because the box handles and the snapping take the rotation
  // separately; a turned box would count it twice. A closed path without points gives null too.
  return params.closed ? projectFreeformPath({ ...placePath(params, bounds), rotation: 0 }).bounds : null;
}

function buildOverlays(params: FreeformMaskParams, bounds: MaskBounds): MaskOverlay[] {
  if (params.path.length === 0) return [];
  const path = placePath(params, bounds);
  const onCanvas = { type: 'canvas-path', coordinateSpace: 'canvas' } as const;
  // The strips are invisible and carry the segment's index in their handle, so a press on one
  // tells which segment was hit.
  const strips = (params.closed ? listFreeformSegments(path) : []).map(
    ({ index, pathData }): MaskOverlay => ({
      ...onCanvas,
      id: `segment:${index}`,
      pathData,
      handleId: { kind: 'segment', index },
      cursor: MASK_CURSORS.pen,
      strokeOpacity: 0,
      strokeWidth: FREEFORM_HIT_STRIP_WIDTH,
    }),
  );
  return [{ ...onCanvas, id: 'path', pathData: buildFreeformPathData(path) }, ...strips];
}

export function getFreeformInteraction({
  params,
  displayScale,
  bounds,
}: {
  params: FreeformMaskParams;
  displayScale: number;
  bounds: MaskBounds;
}): MaskControls {
  // Without a size there is no box, so an open path has no rotation or feather handle.
  const size = closedPathSize(params, bounds);
  // The size already includes the scale and is turned back into shares, since the builder
  // multiplies by the bounds again: 960 of 1920 pixels is passed as 0.5. In uniform mode without a
  // scale handle, only rotation and feather remain.
  const boxHandles = size
    ? buildBoxMaskHandles({
        ...params,
        width: shareOf(size.width, bounds.width),
        height: shareOf(size.height, bounds.height),
        sizeMode: 'uniform',
        showScaleHandle: false,
        bounds,
        displayScale,
      })
    : [];
  const anchors = projectFreeformPath(placePath(params, bounds)).anchors.map(
    ({ id, anchor }): MaskHandle => ({
      ...anchor,
      id: { kind: 'anchor', pointId: id },
      kind: 'point',
      cursor: params.closed ? 'move' : 'pointer',
    }),
  );
  return { handles: [...boxHandles, ...anchors], overlays: buildOverlays(params, bounds) };
}

/**
 * Drags of other handles are left to the shared update. A dragged point is replaced by the
 * pointer's place in path coordinates, and the other points stay as they are.
 */
export function computeFreeformParamUpdate(drag: MaskDrag<FreeformMaskParams>): Partial<FreeformMaskParams> {
  const { handleId, startParams, bounds } = drag;
  if (handleId.kind !== 'anchor') return computeBaseMaskUpdate(drag);
  // Measured in the frame from the start of the drag, the same one that the unchanged points
  // belong to. The result has only x and y; the curve handles are stored as offsets, so they move
  // along with the point.
  const moved = canvasToPath(pointerOf(drag), placePath(startParams, bounds));
  return {
    path: startParams.path.map(point => (point.id === handleId.pointId ? { ...point, ...moved } : point)),
  };
}

/**
 * An open path gives an empty one, so neither the fill nor the stroke draws anything.
 */
function buildPath({ resolvedParams, ...size }: MaskCanvas<FreeformMaskParams>): Path2D {
  return resolvedParams.closed
    ? buildFreeformFillPath(placePath(resolvedParams, canvasBounds(size)))
    : new Path2D();
}

export const freeformMask: MaskBehaviour<FreeformMaskParams> = {
  type: 'freeform',
  name: '钢笔工具',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'uniform' },
  params: [...CENTER_PARAMS, ROTATION_PARAM, SCALE_PARAM],
  interaction: {
    getInteraction: getFreeformInteraction,
    // An open path has no size to align, so its params pass through unchanged and no guide lines
    // are shown.
    snap(request) {
      const size = closedPathSize(request.proposedParams, request.bounds);
      return size ? snapBaseMask(request, size) : { params: request.proposedParams, activeLines: [] };
    },
  },
  // A new mask starts open and without points, and stays inactive until it is closed.
  buildDefault: () => ({
    type: 'freeform',
    params: { ...DEFAULT_MASK_PARAMS, scale: 1, path: [], closed: false },
  }),
  computeParamUpdate: computeFreeformParamUpdate,
  isActive: ({ closed }) => closed,
  renderer: {
    body: { kind: 'fillPath', buildPath },
    stroke: {
      kind: 'renderStroke',
      renderStroke({ ctx, ...canvas }) {
        const { strokeColor, strokeWidth, strokeAlign } = canvas.resolvedParams;
        const path = buildPath(canvas);
        ctx.save();
        ctx.strokeStyle = strokeColor;
        ctx.lineWidth = strokeWidth;
        ctx.lineJoin = 'round';
        ctx.lineCap = 'round';
        ctx.stroke(path);
        ctx.restore();
        // Comes after the stroke is drawn, because it erases the unwanted half from what is on the
        // context. The same path is filled, so the cut follows the middle of the stroke.
        alignStroke({ ctx, strokeAlign, fill: target => target.fill(path) });
      },
    },
  },
};

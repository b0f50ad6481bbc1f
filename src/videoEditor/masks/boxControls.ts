/*
 * Builds the handles, outlines and snapping of masks that are edited through a box. Sizes come in
 * as shares of the element and are turned into canvas pixels, then placed around the mask's centre
 * and rotated with it. The interaction object ties this together: it applies the mask's scale,
 * asks for the handles and overlays, and passes a drag to the snapping that suits its handle. The
 * handle builders are exported, so other masks can use them without the overlays.
 */
import { addPoints, type Point, rotatePoint, type Size, toRadians } from '../geometry/points';
import type { ShapeMaskParams } from '../model/masks';
import { MASK_CURSORS } from './cursors';
import { FEATHER_HANDLE_SCALE, SIDE_SIGNS } from './maskDrags';
import { centerOnCanvas, type MaskCenter } from './maskFrame';
import { boxMaskSize, snapBaseMask, snapBoxMaskPosition, snapBoxMaskResize } from './maskSnapping';
import type { MaskBounds, MaskHandle, MaskInteraction, MaskOverlay, MaskSide, MaskSizeMode } from './records';

/** Between a box and its rotation and feather handles, in screen pixels. */
export const BOX_HANDLE_GAP_PX = 24;

/** Width and height are shares of the element's. */
interface MaskBox extends MaskCenter, Size {
  rotation: number;
}

const CORNERS = [
  { x: 'left', y: 'top' },
  { x: 'right', y: 'top' },
  { x: 'right', y: 'bottom' },
  { x: 'left', y: 'bottom' },
] as const;

const EDGES_BY_MODE: Record<MaskSizeMode, MaskSide[]> = {
  'width-height': ['left', 'right', 'bottom'],
  'height-only': ['top', 'bottom'],
  'width-only': ['left', 'right'],
  uniform: [],
  none: [],
};

export function rotationHandle(at: Point): MaskHandle {
  return { ...at, id: { kind: 'rotation' }, kind: 'icon', icon: 'rotate', cursor: MASK_CURSORS.rotate };
}

export function featherHandle(at: Point, cursor: string): MaskHandle {
  return { ...at, id: { kind: 'feather' }, kind: 'icon', icon: 'feather', cursor };
}

/**
 * Corners exist only where both width and height can be changed, and the single scale handle only
 * in uniform mode. The rotation and feather handles are there in each mode.
 */
export function buildBoxMaskHandles({
  feather,
  sizeMode,
  showScaleHandle = true,
  bounds,
  displayScale,
  ...box
}: MaskBox & {
  feather: number;
  sizeMode: MaskSizeMode;
  showScaleHandle?: boolean;
  bounds: MaskBounds;
  displayScale: number;
}): MaskHandle[] {
  const { rotation } = box;
  const halfWidth = (box.width * bounds.width) / 2;
  const halfHeight = (box.height * bounds.height) / 2;
  // Dividing by the display scale keeps the gap the same on screen: at a scale of 0.5, 24 screen
  // pixels are 48 canvas pixels.
  const reach = halfHeight + BOX_HANDLE_GAP_PX / displayScale;
  const center = centerOnCanvas(box, bounds);
  // Takes an offset from the centre along the box's own axes, so the callers below needn't think
  // about rotation.
  const at = (x: number, y: number) => addPoints(center, rotatePoint({ x, y }, toRadians(rotation)));

  const corners = (sizeMode === 'width-height' ? CORNERS : []).map(
    (corner): MaskHandle => ({
      ...at(SIDE_SIGNS[corner.x] * halfWidth, SIDE_SIGNS[corner.y] * halfHeight),
      id: { kind: 'corner', corner },
      kind: 'corner',
      cursor: SIDE_SIGNS[corner.x] === SIDE_SIGNS[corner.y] ? MASK_CURSORS.falling : MASK_CURSORS.rising,
    }),
  );
  const edges = EDGES_BY_MODE[sizeMode].map((side): MaskHandle => {
    // The axis along which the edge is dragged, not the one it lies on: the left edge is
    // "horizontal".
    const edgeAxis = side === 'left' || side === 'right' ? 'horizontal' : 'vertical';
    const sign = SIDE_SIGNS[side];
    const place = edgeAxis === 'horizontal' ? at(sign * halfWidth, 0) : at(0, sign * halfHeight);
    return {
      ...place,
      id: { kind: 'edge', side },
      kind: 'edge',
      edgeAxis,
      rotation,
      cursor: MASK_CURSORS[edgeAxis],
    };
  });
  const scale: MaskHandle = {
    ...at(halfWidth, halfHeight),
    id: { kind: 'scale' },
    kind: 'corner',
    cursor: MASK_CURSORS.falling,
  };

  // The feather handle moves further below the box as the feather grows, so its distance shows the
  // value. The rotation handle stays at a fixed gap above.
  return [
    rotationHandle(at(0, -reach)),
    featherHandle(at(0, reach + feather * FEATHER_HANDLE_SCALE), MASK_CURSORS.vertical),
    ...corners,
    ...edges,
    ...(sizeMode === 'uniform' && showScaleHandle ? [scale] : []),
  ];
}

/**
 * With an outline the box is only a dashed guide around it; without one the box is drawn solid.
 * The box carries the position handle, so hiding it also takes away that place to drag the mask.
 */
export function buildBoxMaskOverlays({
  params,
  bounds,
  pathData,
  showBoundingBox = true,
}: {
  params: MaskBox;
  bounds: MaskBounds;
  pathData?: string;
  showBoundingBox?: boolean;
}): MaskOverlay[] {
  const box = {
    center: centerOnCanvas(params, bounds),
    width: params.width * bounds.width,
    height: params.height * bounds.height,
    rotation: params.rotation,
  };
  const overlays: MaskOverlay[] = [];
  if (showBoundingBox) {
    overlays.push({
      ...box,
      id: 'box',
      type: 'rect',
      dashed: Boolean(pathData),
      handleId: { kind: 'position' },
      cursor: MASK_CURSORS.move,
    });
  }
  // An empty path counts as no outline, here and for the dashes above.
  if (pathData) overlays.push({ ...box, id: 'outline', type: 'shape', pathData });
  return overlays;
}

export function createBoxMaskInteraction({
  sizeMode,
  buildOverlayPath,
  showBoundingBox,
}: {
  sizeMode: MaskSizeMode;
  /** The outline in a box of that size in screen pixels. */
  buildOverlayPath?: (size: Size) => string;
  showBoundingBox?: boolean;
}): MaskInteraction<ShapeMaskParams> {
  return {
    getInteraction({ params, bounds, displayScale, scaleX, scaleY }) {
      // Params without a scale count as unscaled. A width of 0.5 at a scale of 2 becomes 1, the
      // full width of the element.
      const { scale = 1 } = params;
      const box = { ...params, width: params.width * scale, height: params.height * scale };
      const { width, height } = boxMaskSize(params, bounds);
      // The outline is built in screen pixels, while the box around it stays in canvas pixels.
      const pathData = buildOverlayPath?.({ width: width * scaleX, height: height * scaleY });
      return {
        handles: buildBoxMaskHandles({ ...box, sizeMode, bounds, displayScale }),
        overlays: buildBoxMaskOverlays({ params: box, bounds, pathData, showBoundingBox }),
      };
    },
    // Moving and rotating have snapping of their own; each other kind of handle is treated as a
    // resize.
    snap(request) {
      const { handleId, proposedParams, bounds } = request;
      if (handleId.kind === 'position') return snapBoxMaskPosition(request);
      if (handleId.kind === 'rotation') return snapBaseMask(request, boxMaskSize(proposedParams, bounds));
      return snapBoxMaskResize(request);
    },
  };
}

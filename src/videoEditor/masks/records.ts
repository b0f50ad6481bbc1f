import type { LucideIcon } from 'lucide-react';
import type { Point, Size } from '../geometry/points';
import type { SnapLine, SnapThreshold } from '../geometry/snapping';
import type { Context2D } from '../model/canvas2d';
import type { MaskParams, MaskType } from '../model/masks';
import type { ParamDefinition } from '../params/definitions';

/**
 * The element's box in canvas pixels, neither turned nor mirrored. A mask lies in its element's own
 * frame; whoever shows it applies the element's rotation and flips to the whole.
 */
export interface MaskBounds extends Size {
  cx: number;
  cy: number;
}

export type MaskSizeMode = 'none' | 'width-height' | 'height-only' | 'width-only' | 'uniform';

export type MaskSide = 'left' | 'right' | 'top' | 'bottom';

/** The thing that a drag changes. */
export type MaskHandleId =
  | { kind: 'position' | 'rotation' | 'feather' | 'scale' }
  | { kind: 'corner'; corner: { x: 'left' | 'right'; y: 'top' | 'bottom' } }
  | { kind: 'edge'; side: MaskSide }
  | { kind: 'anchor'; pointId: string }
  | { kind: 'segment'; index: number };

export interface MaskHandle extends Point {
  id: MaskHandleId;
  cursor: string;
  kind: 'icon' | 'corner' | 'edge' | 'point';
  icon?: 'rotate' | 'feather';
  /** The axis along which an edge handle is dragged. */
  edgeAxis?: 'horizontal' | 'vertical';
  rotation?: number;
  isSelected?: boolean;
}

interface OverlayBox extends Size {
  center: Point;
  rotation: number;
}

/** An outline on the preview, in canvas pixels. A drag on it acts as its `handleId`. */
export type MaskOverlay = { id: string; handleId?: MaskHandleId; cursor?: string } & (
  | { type: 'line'; start: Point; end: Point }
  | ({ type: 'rect'; dashed: boolean } & OverlayBox)
  /** The path is in screen pixels from the top left corner of the box. */
  | ({ type: 'shape'; pathData: string } & OverlayBox)
  | {
      type: 'canvas-path';
      pathData: string;
      coordinateSpace: 'canvas' | 'screen';
      /** In screen pixels at any zoom. */
      strokeWidth?: number;
      strokeOpacity?: number;
    }
);

export interface MaskControls {
  handles: MaskHandle[];
  overlays: MaskOverlay[];
}

export interface MaskView<Params = MaskParams> {
  params: Params;
  bounds: MaskBounds;
  /** Screen pixels per canvas pixel: on each axis, and their mean. */
  scaleX: number;
  scaleY: number;
  displayScale: number;
}

/** The press and the movement since, in canvas pixels. */
export interface MaskDrag<Params = MaskParams> {
  handleId: MaskHandleId;
  startParams: Params;
  deltaX: number;
  deltaY: number;
  startCanvasX: number;
  startCanvasY: number;
  bounds: MaskBounds;
  canvasSize: Size;
}

export interface MaskSnapRequest<Params = MaskParams> {
  handleId: MaskHandleId;
  startParams: Params;
  proposedParams: Params;
  bounds: MaskBounds;
  canvasSize: Size;
  snapThreshold: SnapThreshold;
}

export interface MaskSnap<Params = MaskParams> {
  params: Params;
  /** Relative to the canvas centre. */
  activeLines: SnapLine[];
}

export interface MaskInteraction<Params = MaskParams> {
  getInteraction(view: MaskView<Params>): MaskControls;
  snap?(request: MaskSnapRequest<Params>): MaskSnap<Params>;
}

/** A canvas of the element's displayed size, in render pixels. */
export interface MaskCanvas<Params = MaskParams> extends Size {
  resolvedParams: Params;
}

export interface MaskDrawing<Params = MaskParams> extends MaskCanvas<Params> {
  ctx: Context2D;
}

/** Drawn white on transparent; the element shows where it is white. */
export type MaskBody<Params = MaskParams> =
  | { kind: 'fillPath'; buildPath(canvas: MaskCanvas<Params>): Path2D }
  | { kind: 'drawOpaque'; drawOpaque(drawing: MaskDrawing<Params>): void }
  | {
      kind: 'drawWithFeather';
      drawWithFeather(drawing: MaskDrawing<Params> & { feather: number }): void;
      /** Filled instead when there is no feather. */
      opaqueFastPath?: { buildPath(canvas: MaskCanvas<Params>): Path2D };
    };

export type MaskStroke<Params = MaskParams> =
  | { kind: 'renderStroke'; renderStroke(drawing: MaskDrawing<Params>): void }
  | { kind: 'strokeFromPath'; buildStrokePath(canvas: MaskCanvas<Params>): Path2D };

export interface MaskIcon {
  icon: LucideIcon;
  strokeWidth?: number;
}

/** All that a type of mask does. It is only ever handed params of its own type. */
export interface MaskBehaviour<Params = MaskParams> {
  type: MaskType;
  name: string;
  features: { hasPosition: boolean; hasRotation: boolean; sizeMode: MaskSizeMode };
  params: readonly ParamDefinition[];
  interaction: MaskInteraction<Params>;
  buildDefault(context: { elementSize?: Size }): { type: MaskType; params: Params };
  computeParamUpdate(drag: MaskDrag<Params>): Partial<Params>;
  /** A mask for which this is false isn't drawn. */
  isActive?(params: Params): boolean;
  renderer: { body: MaskBody<Params>; stroke?: MaskStroke<Params> };
}

/** A mask as the registry holds it: with its icon, and the shared params after its own. */
export interface MaskDefinition extends MaskBehaviour {
  icon: MaskIcon;
}

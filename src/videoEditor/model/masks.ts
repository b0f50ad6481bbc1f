export type StrokeAlign = 'inside' | 'center' | 'outside';

export type SharedMaskParams = {
  feather: number;
  inverted: boolean;
  strokeColor: string;
  /** In render pixels; 0 draws no stroke. */
  strokeWidth: number;
  strokeAlign: StrokeAlign;
};

/** The params of every mask. The centre is an offset from the element's centre, in element widths and heights. */
export type BaseMaskParams = SharedMaskParams & { centerX: number; centerY: number; rotation: number };

export type SplitMaskParams = BaseMaskParams;

/** Width and height are fractions of the element's. */
export type ShapeMaskParams = BaseMaskParams & { width: number; height: number; scale?: number };

export type TextMaskParams = BaseMaskParams & {
  scale: number;
  content: string;
  fontSize: number;
  fontFamily: string;
  fontWeight: 'normal' | 'bold';
  fontStyle: 'normal' | 'italic';
  textDecoration: 'none' | 'underline' | 'line-through';
  letterSpacing: number;
  lineHeight: number;
};

/** A point of a pen path, with the offsets of its incoming and outgoing handles. */
export interface FreeformPoint {
  id: string;
  x: number;
  y: number;
  inX: number;
  inY: number;
  outX: number;
  outY: number;
}

export type FreeformMaskParams = BaseMaskParams & { scale: number; path: FreeformPoint[]; closed: boolean };

export type ShapeMaskType = 'cinematic-bars' | 'rectangle' | 'ellipse' | 'heart' | 'diamond' | 'star';

export type SplitMask = { id: string; type: 'split'; params: SplitMaskParams };
export type ShapeMask = { id: string; type: ShapeMaskType; params: ShapeMaskParams };
export type TextMask = { id: string; type: 'text'; params: TextMaskParams };
export type FreeformMask = { id: string; type: 'freeform'; params: FreeformMaskParams };

export type ElementMask = SplitMask | ShapeMask | TextMask | FreeformMask;
export type MaskType = ElementMask['type'];
export type MaskParams = ElementMask['params'];

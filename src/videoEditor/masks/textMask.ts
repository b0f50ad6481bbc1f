import { type Size, toRadians } from '../geometry/points';
import type { Context2D } from '../model/canvas2d';
import { EDITOR_DEFAULTS } from '../model/defaults';
import type { TextMaskParams } from '../model/masks';
import { drawTextLayout, strokeTextLayout } from '../text/drawText';
import { measureTextBlock, type TextLayout } from '../text/measureText';
import { alignStroke } from './alignStroke';
import { buildBoxMaskHandles, buildBoxMaskOverlays } from './boxControls';
import { computeBaseMaskUpdate, scaleFromDrag } from './maskDrags';
import { canvasBounds, centerOnCanvas, shareOf } from './maskFrame';
import { CENTER_PARAMS, DEFAULT_MASK_PARAMS, ROTATION_PARAM, SCALE_PARAM } from './maskParams';
import { snapBaseMask, snapMaskScale } from './maskSnapping';
import type { MaskBehaviour, MaskBounds, MaskDrag, MaskDrawing } from './records';

/** In canvas pixels. The font follows the element's height, so the mask keeps its share of the element. */
function textSize(params: TextMaskParams, { height }: MaskBounds, scale: number): Size {
  const { intrinsicWidth, intrinsicHeight } = measureTextBlock({ params, height });
  return { width: intrinsicWidth * scale, height: intrinsicHeight * scale };
}

/** Runs `draw` with the context's origin at the mask's centre, scaled and turned with it. */
function atMask(
  { resolvedParams: params, ctx, width, height }: MaskDrawing<TextMaskParams>,
  draw: (layout: TextLayout) => void,
): void {
  const { layout } = measureTextBlock({ params, height });
  const { x, y } = centerOnCanvas(params, canvasBounds({ width, height }));
  ctx.save();
  ctx.translate(x, y);
  ctx.scale(params.scale, params.scale);
  ctx.rotate(toRadians(params.rotation));
  draw(layout);
  ctx.restore();
}

const fillGlyphs = (ctx: Context2D, layout: TextLayout) =>
  drawTextLayout({ ctx, layout, textColor: '#ffffff' });

export function computeTextMaskParamUpdate(drag: MaskDrag<TextMaskParams>): Partial<TextMaskParams> {
  return drag.handleId.kind === 'scale' ? scaleFromDrag(drag) : computeBaseMaskUpdate(drag);
}

const { fontSize, fontFamily, fontWeight, fontStyle, textDecoration, letterSpacing, lineHeight } =
  EDITOR_DEFAULTS.text;
const defaultFont = {
  fontSize,
  fontFamily,
  fontWeight,
  fontStyle,
  textDecoration,
  letterSpacing,
  lineHeight,
};

export const textMask: MaskBehaviour<TextMaskParams> = {
  type: 'text',
  name: '文字',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'uniform' },
  params: [
    ...CENTER_PARAMS,
    { key: 'fontSize', label: '字号', type: 'number', default: fontSize, min: 5, max: 300, step: 1 },
    ROTATION_PARAM,
    SCALE_PARAM,
  ],
  interaction: {
    getInteraction({ params, bounds, displayScale }) {
      const { width, height } = textSize(params, bounds, params.scale);
      const box = { ...params, width: shareOf(width, bounds.width), height: shareOf(height, bounds.height) };
      return {
        handles: buildBoxMaskHandles({ ...box, sizeMode: 'uniform', bounds, displayScale }),
        overlays: buildBoxMaskOverlays({ params: box, bounds }),
      };
    },
    snap(request) {
      const { handleId, startParams, proposedParams, bounds } = request;
      return handleId.kind === 'scale'
        ? snapMaskScale(request, textSize(startParams, bounds, 1))
        : snapBaseMask(request, textSize(startParams, bounds, proposedParams.scale));
    },
  },
  buildDefault: () => ({
    type: 'text',
    params: { ...DEFAULT_MASK_PARAMS, ...defaultFont, content: '蒙版', scale: 1 },
  }),
  computeParamUpdate: computeTextMaskParamUpdate,
  isActive: ({ content }) => content.trim() !== '',
  renderer: {
    body: {
      kind: 'drawOpaque',
      drawOpaque: drawing => atMask(drawing, layout => fillGlyphs(drawing.ctx, layout)),
    },
    stroke: {
      kind: 'renderStroke',
      renderStroke(drawing) {
        const { ctx } = drawing;
        const { strokeColor, strokeWidth, strokeAlign } = drawing.resolvedParams;
        atMask(drawing, layout => {
          strokeTextLayout({ ctx, layout, strokeColor, strokeWidth });
          alignStroke({ ctx, strokeAlign, fill: target => fillGlyphs(target, layout) });
        });
      },
    },
  },
};

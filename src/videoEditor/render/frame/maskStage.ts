/*
 * Turns an element's mask, a transition's wipe or both into textures of the output's size, and
 * tells the compositor how to apply them. describeMask wraps the registry's shape and stroke as
 * deferred drawings, wipeDrawing folds such a shape into the wipe's area, and buildMaskStage
 * registers the results under ids derived from the caller's path. When a drawing runs, it paints
 * upright in the layer's own coordinates on a scratch canvas, which is then placed with the
 * layer's transform.
 */
import { getMaskDefinition } from '../../masks/maskRegistry';
import type { MaskBody, MaskStroke } from '../../masks/records';
import type { Context2D } from '../../model/canvas2d';
import type { ElementMask } from '../../model/masks';
import type { CanvasSize } from '../../model/project';
import { placeMaskCanvas } from '../compositor/placement';
import type { LayerMask, LayerTransform } from '../compositor/records';
import { prepareSurface } from '../compositor/surfaces';
import type { Wipe } from '../tree/nodes';
import { layerTransformKey } from './contentKeys';
import type { FrameParts, Painting } from './FrameParts';

/**
 * The id is left out because buildMaskStage derives it from the path.
 */
type Drawing = Omit<Painting, 'id'>;

/** A layer can be enlarged far beyond what a canvas can hold. Its mask is then drawn smaller. */
const MAX_SCRATCH_SIDE = 4096;

function drawInLayer(ctx: Context2D, transform: LayerTransform, draw: (scratch: Context2D) => void): void {
  const [width, height] = [Math.round(transform.width), Math.round(transform.height)];
  // A side below half a pixel rounds to 0, and drawImage throws for a canvas without area.
  if (width === 0 || height === 0) return;
  const scratch = prepareSurface({
    width: Math.min(width, MAX_SCRATCH_SIDE),
    height: Math.min(height, MAX_SCRATCH_SIDE),
  });
  // Lets `draw` work in full layer units whatever the scratch size. An 8192×2048 layer gets a
  // 4096×2048 scratch with a scale of 0.5 by 1, and placing it stretches it back.
  scratch.scale(scratch.canvas.width / width, scratch.canvas.height / height);
  draw(scratch);
  placeMaskCanvas(ctx, scratch.canvas, transform);
}

function drawBody(
  ctx: Context2D,
  body: MaskBody,
  { params }: ElementMask,
  { width, height }: LayerTransform,
): void {
  // Path builders get the exact size, while bodies that paint by themselves get whole pixels.
  const exact = { resolvedParams: params, width, height };
  const rounded = { resolvedParams: params, ctx, width: Math.round(width), height: Math.round(height) };
  ctx.fillStyle = '#ffffff';
  if (body.kind === 'fillPath') ctx.fill(body.buildPath(exact));
  else if (body.kind === 'drawOpaque') body.drawOpaque(rounded);
  else if (params.feather === 0 && body.opaqueFastPath) ctx.fill(body.opaqueFastPath.buildPath(exact));
  else body.drawWithFeather({ ...rounded, feather: params.feather });
}

function drawStroke(
  ctx: Context2D,
  stroke: MaskStroke,
  { params }: ElementMask,
  { width, height }: LayerTransform,
): void {
  if (stroke.kind === 'renderStroke') {
    stroke.renderStroke({ resolvedParams: params, ctx, width, height });
    return;
  }
  // The line is centred on the path, so half of its width falls on either side.
  ctx.strokeStyle = params.strokeColor;
  ctx.lineWidth = params.strokeWidth;
  ctx.stroke(stroke.buildStrokePath({ resolvedParams: params, width, height }));
}

/** Null for a mask that doesn't act, like a text without content. */
function describeMask(mask: ElementMask, transform: LayerTransform) {
  const { type, params } = mask;
  const { isActive, renderer } = getMaskDefinition(type);
  // A definition without `isActive` yields undefined here and so counts as active.
  if (isActive?.(params) === false) return null;
  const { body, stroke } = renderer;
  // The transform belongs in the hash because the texture holds the shape already placed in the
  // output. The name keeps body and stroke apart.
  const drawing = (name: string, draw: (scratch: Context2D) => void): Drawing => ({
    contentHash: [name, type, JSON.stringify(params), layerTransformKey(transform)].join(':'),
    draw: ctx => drawInLayer(ctx, transform, draw),
  });
  // A body that paints its own feather reports 0, or its edge would be softened twice.
  return {
    inverted: params.inverted,
    feather: body.kind === 'drawWithFeather' ? 0 : params.feather,
    body: drawing('mask', ctx => drawBody(ctx, body, mask, transform)),
    stroke:
      stroke && params.strokeWidth > 0
        ? drawing('stroke', ctx => drawStroke(ctx, stroke, mask, transform))
        : null,
  };
}

/** A wipe's rectangle spans the output and lies at one of its edges, so what is outside it is a rectangle too. */
function wipedArea({ rect, inverted }: Wipe, output: CanvasSize): Wipe['rect'] {
  if (!inverted) return rect;
  // In a 1920-wide output, an inverted wipe at x 0 with width 600 leaves x 600 and width 1320. One
  // that fills the output leaves a height of 0. The covered area of a dissolve may lie anywhere,
  // but it is never inverted and returns above.
  return rect.width < output.width
    ? { ...rect, x: rect.x > 0 ? 0 : rect.width, width: output.width - rect.width }
    : { ...rect, y: rect.y > 0 ? 0 : rect.height, height: output.height - rect.height };
}

/** The area of the wipe, less what the element's own mask hides. */
function wipeDrawing({ rect, inverted }: Wipe, own: { body: Drawing; inverted: boolean } | null): Drawing {
  const { x, y, width, height } = rect;
  // The own mask's inversion needs no entry, since its hash already contains all its params.
  return {
    contentHash: ['wipe', x, y, width, height, Number(inverted), own?.body.contentHash].join(':'),
    draw(ctx) {
      ctx.fillStyle = '#ffffff';
      if (inverted) {
        ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
        ctx.globalCompositeOperation = 'destination-out';
      }
      ctx.fillRect(x, y, width, height);
      // The shape arrives as one drawImage of the finished scratch canvas. That matters for
      // 'destination-in', which clears everything outside what is drawn: a shape painted here in
      // several calls would keep only their overlap.
      ctx.globalCompositeOperation = own?.inverted ? 'destination-out' : 'destination-in';
      own?.body.draw(ctx);
    },
  };
}

/** Adds the textures that a layer's mask and a wipe over it need. Only the first mask counts. */
export function buildMaskStage({
  parts,
  path,
  masks,
  transform,
  wipe,
}: {
  parts: FrameParts;
  path: string;
  masks: ElementMask[] | undefined;
  transform: LayerTransform;
  wipe: Wipe | null;
}): { mask: LayerMask | null; strokeTextureId: string | null } {
  const own = masks?.[0] ? describeMask(masks[0], transform) : null;
  const strokeTextureId = own?.stroke
    ? parts.addPainting({ id: `${path}:mask-stroke`, ...own.stroke })
    : null;
  // The wipe's drawing has already applied the own mask's inversion, so the combined mask must not
  // be inverted again.
  const shape = wipe ? { body: wipeDrawing(wipe, own), feather: 0, inverted: false } : own;
  if (!shape) return { mask: null, strokeTextureId };
  const textureId = parts.addPainting({ id: `${path}:mask`, ...shape.body });
  // Only a wipe alone is sure to keep a plain rectangle; an own mask can cut any shape out of it.
  const keptRect = wipe && !own ? wipedArea(wipe, parts.size) : undefined;
  return { mask: { textureId, feather: shape.feather, inverted: shape.inverted, keptRect }, strokeTextureId };
}

/*
 * Resolves a text element for one moment and draws the result. resolveText turns the render time
 * into the element's local time and samples placement, effects, colours and layout with it.
 * drawTextNode reads only what was resolved, so resolving has to come first.
 */
import type { Context2D } from '../../model/canvas2d';
import { readTextParam } from '../../model/params';
import { drawTextLayout } from '../../text/drawText';
import { getTextMeasureContext, layoutTextElement } from '../../text/measureText';
import { readTextBackground } from '../../text/readText';
import { resolveAnimatedColor } from '../elementLook';
import type { ResolvedText, TextNode } from './nodes';
import { isShown, type RenderContext, resolveClipEffects, resolvePlacement } from './resolveVisual';

export function resolveText(
  { params: element }: TextNode,
  { renderer, time }: RenderContext,
): ResolvedText | null {
  const { startTime, duration, params, animations, canvasHeight } = element;
  if (!isShown({ timeOffset: startTime, duration }, time)) return null;
  const localTime = time - startTime;
  const color = (propertyPath: string, baseColor: string) =>
    resolveAnimatedColor({ baseColor, animations, propertyPath, localTime });
  // Effects are built for the output's whole size, not for the box of the text.
  return {
    ...resolvePlacement(element, localTime),
    ...resolveClipEffects(element, localTime, renderer),
    textColor: color('color', readTextParam(params, 'color', '#ffffff')),
    backgroundColor: color('background.color', readTextBackground({ element }).color),
    measuredText: layoutTextElement({ element, canvasHeight, localTime, ctx: getTextMeasureContext() }),
  };
}

/** Onto a context of the output's size. */
export function drawTextNode({
  node,
  ctx,
}: {
  node: Pick<TextNode, 'params' | 'resolved'>;
  ctx: Context2D;
}): void {
  // A node that is outside its time span has nothing resolved and draws nothing.
  if (!node.resolved) return;
  const { canvasCenter, textBaseline = 'middle' } = node.params;
  const { transform, measuredText: layout, textColor, backgroundColor } = node.resolved;
  ctx.save();
  // The position is an offset from the canvas centre: centre 960 and x 100 put the origin at 1060.
  // Canvas calls apply to the text in reverse, so it is rotated, then scaled, then moved. Swapping
  // scale and rotate would change the shape when the two scales differ.
  ctx.translate(canvasCenter.x + transform.position.x, canvasCenter.y + transform.position.y);
  ctx.scale(transform.scaleX, transform.scaleY);
  ctx.rotate((transform.rotate * Math.PI) / 180);
  drawTextLayout({
    ctx,
    layout,
    textColor,
    background: layout.resolvedBackground,
    backgroundColor,
    textBaseline,
  });
  ctx.restore();
}

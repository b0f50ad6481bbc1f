import { buildTextElement } from '../../model/buildElements';
import { captionName } from '../../model/captions';
import type { TextElement } from '../../model/elements';
import { generateUUID } from '../../model/ids';
import type { ElementParams } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import { mediaTimeFromSeconds, ZERO_TIME } from '../../model/time';
import {
  applyLetterSpacing,
  getTextMeasureContext,
  layoutTextElement,
  measureTextStyle,
  TEXT_REFERENCE_HEIGHT,
} from '../../text/measureText';
import { readTextParams } from '../../text/readText';
import type { Caption, CaptionPlacement, CaptionStyle } from './records';
import { wrapCaptionText } from './wrapCaptionText';

/** The font size is smaller in an upright picture, where a line would hold only eight characters. */
export const usualFontSize = ({ width, height }: CanvasSize) =>
  Math.max(3, Math.round(5 * Math.min(1, width / height)));
/** The share of the picture that a caption leaves free on each side. */
export const usualMargin = 0.06;
/** Captions in files often overlap by this much. The earlier one is shortened then. */
const overlapTolerance = mediaTimeFromSeconds({ seconds: 0.2 });

/** White, bold and centred, unless the style says otherwise. */
function resolveCaptionStyle(
  { fontSizeRatioOfPlayHeight: ratio, placement: _, background, ...look }: CaptionStyle,
  canvasSize: CanvasSize,
): ElementParams {
  return {
    fontSize: ratio ? ratio * TEXT_REFERENCE_HEIGHT : usualFontSize(canvasSize),
    color: '#ffffff',
    textAlign: 'center',
    fontWeight: 'bold',
    ...Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined)),
    ...(background && { 'background.enabled': background.enabled, 'background.color': background.color }),
  };
}

export const boxAround = (params: ElementParams, { height }: CanvasSize) =>
  layoutTextElement({
    element: { params },
    canvasHeight: height,
    localTime: ZERO_TIME,
    ctx: getTextMeasureContext(),
  }).visualRect;

/** The text in lines that fit, background included. */
export function wrapToWidth(params: ElementParams, canvasSize: CanvasSize, width: number): string {
  const ctx = getTextMeasureContext();
  const look = readTextParams({ element: { params } });
  // A background is wider than its text.
  const maxWidth = width - boxAround({ ...params, content: '' }, canvasSize).width;
  ctx.save();
  ctx.font = measureTextStyle({ text: look, canvasHeight: canvasSize.height }).fontString;
  applyLetterSpacing({ ctx, letterSpacingPx: look.letterSpacing });
  const content = wrapCaptionText({ ctx, text: look.content, maxWidth });
  ctx.restore();
  return content;
}

/** The wrapped text, and the positions at which it keeps its margins. */
export function wrapInMargins(
  params: ElementParams,
  canvasSize: CanvasSize,
  {
    marginLeftRatio = usualMargin,
    marginRightRatio = usualMargin,
    marginVerticalRatio = usualMargin,
  }: Partial<CaptionPlacement> = {},
) {
  const { width, height } = canvasSize;
  const [left, right] = [(marginLeftRatio - 0.5) * width, (0.5 - marginRightRatio) * width];
  const content = wrapToWidth(params, canvasSize, right - left);
  const box = boxAround({ ...params, content }, canvasSize);
  const edge = (0.5 - marginVerticalRatio) * height;
  const { textAlign } = readTextParams({ element: { params } });
  const boxLeft = { left, center: (left + right - box.width) / 2, right: right - box.width }[textAlign];
  const x = Math.round(boxLeft - box.left);
  const yOf = (boxTop: number) => Math.round(boxTop - box.top);
  return { content, x, y: { top: yOf(-edge), middle: yOf(-box.height / 2), bottom: yOf(edge - box.height) } };
}

export function layOut(
  params: ElementParams,
  canvasSize: CanvasSize,
  placement: CaptionPlacement = { verticalAlign: 'bottom' },
): ElementParams {
  const { content, x, y } = wrapInMargins(params, canvasSize, placement);
  return { content, 'transform.positionX': x, 'transform.positionY': y[placement.verticalAlign] };
}

export function buildCaptionElement({
  index,
  caption: { text, startTime, duration, style = {} },
  canvasSize,
}: {
  index: number;
  caption: Caption;
  canvasSize: CanvasSize;
}) {
  const params = { ...resolveCaptionStyle(style, canvasSize), content: text, words: text };
  return buildTextElement({
    raw: {
      name: captionName(index),
      params: { ...params, ...layOut(params, canvasSize, style.placement) },
      duration: Math.max(1, mediaTimeFromSeconds({ seconds: duration })),
    },
    startTime: mediaTimeFromSeconds({ seconds: startTime }),
  });
}

/** The elements of one track: a caption that collides with the one before is left out. */
export function buildCaptionElements({
  captions,
  canvasSize,
}: {
  captions: Caption[];
  canvasSize: CanvasSize;
}) {
  const spoken = captions.filter(({ text }) => text.trim()).sort((a, b) => a.startTime - b.startTime);
  const elements: TextElement[] = [];
  for (const caption of spoken) {
    const start = mediaTimeFromSeconds({ seconds: caption.startTime });
    const last = elements.at(-1);
    if (last) {
      if (start <= last.startTime || last.startTime + last.duration - start > overlapTolerance) continue;
      last.duration = Math.min(last.duration, start - last.startTime);
    }
    elements.push({
      ...buildCaptionElement({ index: elements.length, caption, canvasSize }),
      id: generateUUID(),
    });
  }
  return {
    elements,
    skippedEmpty: captions.length - spoken.length,
    skippedOverlap: spoken.length - elements.length,
  };
}

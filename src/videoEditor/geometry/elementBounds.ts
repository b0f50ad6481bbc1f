import { GRAPHIC_SOURCE_SIZE } from '../graphics/graphicRegistry';
import {
  elementEnd,
  isCroppableElement,
  isVisualElement,
  sortElements,
  type TextElement,
  type TimelineElement,
  type VisualElement,
} from '../model/elements';
import type { MediaAsset } from '../model/media';
import { elementLocalTime, type MediaTime } from '../model/time';
import type { SceneTracks } from '../model/tracks';
import { type ElementTransform, resolveAnimatedTransform, resolveTransform } from '../render/elementLook';
import { getTextMeasureContext, layoutTextElement } from '../text/measureText';
import { type Point, type Rect, rectCenter, rotatePoint, type Size, toDegrees, toRadians } from './points';

/** The side of a sticker whose picture didn't tell its size. */
export const DEFAULT_STICKER_SIZE = 200;

/** In canvas pixels from the top left corner. The size is negative on a mirrored axis. */
export interface ElementBounds extends Size {
  cx: number;
  cy: number;
  /** Degrees, clockwise. */
  rotation: number;
}

export interface ElementWithBounds {
  trackId: string;
  elementId: string;
  element: VisualElement;
  bounds: ElementBounds;
}

function sourceSize(
  element: Exclude<VisualElement, TextElement>,
  canvasSize: Size,
  asset: MediaAsset | null | undefined,
): Size {
  switch (element.type) {
    case 'graphic':
      return { width: GRAPHIC_SOURCE_SIZE, height: GRAPHIC_SOURCE_SIZE };
    case 'sticker':
      return {
        width: element.intrinsicWidth || DEFAULT_STICKER_SIZE,
        height: element.intrinsicHeight || DEFAULT_STICKER_SIZE,
      };
    default:
      return {
        width: (asset?.width || canvasSize.width) * (element.crop?.width || 1),
        height: (asset?.height || canvasSize.height) * (element.crop?.height || 1),
      };
  }
}

/** The source around the origin, as large as the canvas holds it. */
function fittedRect(source: Size, canvasSize: Size): Rect {
  const factor = Math.min(canvasSize.width / source.width, canvasSize.height / source.height);
  const [width, height] = [source.width * factor, source.height * factor];
  return { left: -width / 2, top: -height / 2, width, height };
}

/** Null where the page has nothing to measure with. */
function textRect(element: TextElement, canvasHeight: number, localTime: MediaTime): Rect | null {
  try {
    return layoutTextElement({ element, canvasHeight, localTime, ctx: getTextMeasureContext() }).visualRect;
  } catch {
    return null;
  }
}

/** Places an offset from a text's anchor. A text is turned first, and then scaled along the canvas's axes. */
export function placeTextOffset(offset: Point, { scaleX, scaleY, rotate }: ElementTransform): Point {
  const { x, y } = rotatePoint(offset, toRadians(rotate));
  return { x: x * scaleX, y: y * scaleY };
}

/** Encloses a text's lines. As turning comes first, a mirror reverses it, and unequal scales slant the lines. */
function textBox({ width, height }: Size, transform: ElementTransform): Omit<ElementBounds, 'cx' | 'cy'> {
  const { scaleX, scaleY, rotate } = transform;
  const turn = (degrees: number) => (scaleX * scaleY < 0 ? 0 - degrees : degrees);
  if (rotate === 0 || Math.abs(scaleX) === Math.abs(scaleY))
    return { width: width * scaleX, height: height * scaleY, rotation: turn(rotate) };

  const unmirrored = { ...transform, scaleX: Math.abs(scaleX), scaleY: Math.abs(scaleY) };
  const line = placeTextOffset({ x: width, y: 0 }, unmirrored);
  const angle = Math.atan2(line.y, line.x);
  const side = rotatePoint(placeTextOffset({ x: 0, y: height }, unmirrored), -angle);
  return {
    width: Math.sign(scaleX) * (Math.hypot(line.x, line.y) + Math.abs(side.x)),
    height: Math.sign(scaleY) * side.y,
    rotation: turn(toDegrees(angle)),
  };
}

/** The box in which the renderer draws the element; null for one that isn't drawn. */
export function getElementCanvasBounds({
  element,
  canvasSize,
  mediaAsset,
  localTime,
}: {
  element: TimelineElement;
  canvasSize: Size;
  mediaAsset?: MediaAsset | null;
  localTime: MediaTime;
}): ElementBounds | null {
  if (!isVisualElement(element) || element.hidden) return null;
  const rect =
    element.type === 'text'
      ? textRect(element, canvasSize.height, localTime)
      : fittedRect(sourceSize(element, canvasSize, mediaAsset), canvasSize);
  if (!rect) return null;

  const transform = resolveAnimatedTransform({
    baseTransform: resolveTransform(element),
    animations: element.animations,
    localTime,
  });
  const { position, scaleX, scaleY, rotate } = transform;
  const [cx, cy] = [canvasSize.width / 2 + position.x, canvasSize.height / 2 + position.y];
  if (element.type !== 'text')
    return { cx, cy, width: rect.width * scaleX, height: rect.height * scaleY, rotation: rotate };
  const offset = placeTextOffset(rectCenter(rect), transform);
  return { cx: cx + offset.x, cy: cy + offset.y, ...textBox(rect, transform) };
}

/** All that is drawn at a time, from the bottom of the picture to its top. */
export function getVisualElementBoundsAtTime({
  tracks,
  currentTime,
  canvasSize,
  mediaAssets,
}: {
  tracks: SceneTracks;
  currentTime: MediaTime;
  canvasSize: Size;
  mediaAssets: readonly MediaAsset[];
}): ElementWithBounds[] {
  const assetsById = new Map(mediaAssets.map(asset => [asset.id, asset]));
  const isUnderPlayhead = (element: TimelineElement) =>
    element.startTime <= currentTime && currentTime < elementEnd(element);

  function boundsOf(element: VisualElement): ElementBounds | null {
    const localTime = elementLocalTime({ element, time: currentTime });
    const mediaAsset = isCroppableElement(element) ? assetsById.get(element.mediaId) : undefined;
    return getElementCanvasBounds({ element, canvasSize, mediaAsset, localTime });
  }

  return [tracks.main, ...tracks.overlay.toReversed()]
    .filter(track => !track.hidden)
    .flatMap(track =>
      sortElements(track.elements.filter(isVisualElement).filter(isUnderPlayhead)).flatMap(element => {
        const bounds = boundsOf(element);
        return bounds ? [{ trackId: track.id, elementId: element.id, element, bounds }] : [];
      }),
    );
}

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
import { resolveAnimatedTransform, resolveTransform } from '../render/elementLook';
import { getTextMeasureContext, layoutTextElement } from '../text/measureText';
import { type Rect, rectCenter, rotatePoint, type Size, toRadians } from './points';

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

/** Around the origin, as large as the canvas holds it. */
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

  const { position, scaleX, scaleY, rotate } = resolveAnimatedTransform({
    baseTransform: resolveTransform(element),
    animations: element.animations,
    localTime,
  });
  // A text is turned first and mirrored afterwards, so that a mirror reverses its turn.
  const isReversed = element.type === 'text' && scaleX * scaleY < 0;
  const offset = rotatePoint(rectCenter(rect), toRadians(rotate));
  return {
    cx: canvasSize.width / 2 + position.x + offset.x * scaleX,
    cy: canvasSize.height / 2 + position.y + offset.y * scaleY,
    width: rect.width * scaleX,
    height: rect.height * scaleY,
    rotation: isReversed ? 0 - rotate : rotate,
  };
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
    const localTime = elementLocalTime({
      timelineTime: currentTime,
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    });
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

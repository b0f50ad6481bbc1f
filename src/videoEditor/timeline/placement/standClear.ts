import { getElementCanvasBounds } from '../../geometry/elementBounds';
import { elementEnd, type TimelineElement } from '../../model/elements';
import { type ElementParams, readNumberParam } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import { elementLocalTime } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { measureTextStyle } from '../../text/measureText';
import { readTextParams } from '../../text/readText';

/** How far a text goes at a time, in whole pixels. */
export const lineStep = (params: ElementParams, { height: canvasHeight }: CanvasSize) =>
  Math.max(
    1,
    Math.ceil(measureTextStyle({ text: readTextParams({ element: { params } }), canvasHeight }).lineHeightPx),
  );

export const listShownTexts = ({ overlay }: SceneTracks) =>
  overlay.filter(({ type, hidden }) => type === 'text' && !hidden).flatMap(({ elements }) => elements);

/**
 * A new text that would cover one of these goes on line by line until it is clear, first away from the nearer edge of
 * the picture. Where there is no room, it stays.
 */
export function standClear<Element extends TimelineElement>(
  element: Element,
  texts: readonly TimelineElement[],
  canvasSize: CanvasSize,
): Element {
  if (element.type !== 'text') return element;
  const boxOf = (text: TimelineElement) =>
    getElementCanvasBounds({
      element: text,
      canvasSize,
      localTime: elementLocalTime({ element: text, time: element.startTime }),
    });
  const own = boxOf(element);
  const others = texts
    .filter(text => text.startTime < elementEnd(element) && element.startTime < elementEnd(text))
    .flatMap(text => boxOf(text) ?? []);
  if (!own || others.length === 0) return element;

  const gap = (side: 'width' | 'height', other: typeof own) =>
    (Math.abs(own[side]) + Math.abs(other[side])) / 2 - 1;
  const isClear = (cy: number) =>
    others.every(
      other =>
        Math.abs(other.cx - own.cx) >= gap('width', other) || Math.abs(other.cy - cy) >= gap('height', other),
    );
  if (isClear(own.cy)) return element;

  const middle = canvasSize.height / 2;
  const isInside = (cy: number) => Math.abs(cy - middle) <= middle - Math.abs(own.height) / 2;
  const line = lineStep(element.params, canvasSize);
  const positionY = readNumberParam(element.params, 'transform.positionY', 0);
  for (const step of own.cy > middle ? [-line, line] : [line, -line])
    for (let by = step; isInside(own.cy + by); by += step)
      if (isClear(own.cy + by))
        return { ...element, params: { ...element.params, 'transform.positionY': positionY + by } };
  return element;
}

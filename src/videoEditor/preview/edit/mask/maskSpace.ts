import type { ElementBounds } from '../../../geometry/elementBounds';
import { addPoints, type Point, type Size, subtractPoints } from '../../../geometry/points';
import type { SnapLine } from '../../../geometry/snapping';
import { canvasCenter } from '../../viewport/viewGeometry';
import { centerOf, fromElementAxes, mirroredLike, toElementAxes } from '../boundsFrame';

const EPSILON = 1e-6;

/** A mask knows its element neither turned nor mirrored. This leads from there to the canvas and back. */
export function maskSpaceOf(element: ElementBounds) {
  const center = centerOf(element);
  const flip = mirroredLike(element, { x: 1, y: 1 });
  const toCanvas = (point: Point) =>
    fromElementAxes(element, mirroredLike(element, subtractPoints(point, center)));

  return {
    bounds: {
      cx: element.cx,
      cy: element.cy,
      width: Math.abs(element.width),
      height: Math.abs(element.height),
    },
    flip,
    toCanvas,
    fromCanvas: (point: Point) => addPoints(center, mirroredLike(element, toElementAxes(element, point))),
    angleToCanvas: (degrees: number) => element.rotation + flip.x * flip.y * degrees,

    /** Guides are level or upright, so those of a slanted element are left out. */
    linesToCanvas(lines: readonly SnapLine[], canvasSize: Size): SnapLine[] {
      const middle = canvasCenter(canvasSize);
      return lines.flatMap(({ type, position }): SnapLine[] => {
        const pointAt = (along: number) =>
          subtractPoints(
            toCanvas(
              addPoints(middle, type === 'vertical' ? { x: position, y: along } : { x: along, y: position }),
            ),
            middle,
          );
        const [a, b] = [pointAt(0), pointAt(1)];
        if (Math.abs(a.x - b.x) < EPSILON) return [{ type: 'vertical', position: a.x }];
        return Math.abs(a.y - b.y) < EPSILON ? [{ type: 'horizontal', position: a.y }] : [];
      });
    },
  };
}

export type MaskSpace = ReturnType<typeof maskSpaceOf>;

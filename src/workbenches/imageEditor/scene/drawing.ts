import type { FabricObject } from 'fabric';
import type { Point } from '@/canvas/model/records';
import { type PixelRect, rectBetween } from '@/storage/media/output/imagePlan';
import type { EditorStyle, EditorTool } from '../records';
import type { Fabric, SceneCanvas } from './sceneCanvas';
import { createArrow } from './shapes';

const still = { selectable: false, evented: false };

type Shape = (fabric: Fabric, from: Point, to: Point, style: EditorStyle) => FabricObject;

function rectangle({ Rect }: Fabric, from: Point, to: Point, look: object): FabricObject {
  const { x: left, y: top, w: width, h: height } = rectBetween(from, to);
  return new Rect({ left, top, width, height, ...still, ...look });
}

const look = ({ strokeColor: stroke, fillColor: fill, strokeWidth }: EditorStyle) => ({
  stroke,
  fill,
  strokeWidth,
});

/** The shapes that are drawn by dragging, by their tool. */
const shapes: Partial<Record<EditorTool, Shape>> = {
  rect: (fabric, from, to, style) => rectangle(fabric, from, to, look(style)),
  circle: ({ Ellipse }, from, to, style) =>
    new Ellipse({
      left: from.x,
      top: from.y,
      originX: 'center',
      originY: 'center',
      rx: Math.abs(to.x - from.x),
      ry: Math.abs(to.y - from.y),
      ...still,
      ...look(style),
    }),
  arrow: createArrow,
  mosaic: (fabric, from, to) =>
    rectangle(fabric, from, to, {
      fill: 'rgba(0, 0, 0, 0.1)',
      stroke: '#fff',
      strokeWidth: 1,
      strokeDashArray: [4, 4],
      excludeFromHistory: true,
    }),
};

export const isDrawingTool = (tool: EditorTool) => tool in shapes;

/** Starts a shape that the user draws by dragging. */
export function startShape(
  fabric: Fabric,
  canvas: SceneCanvas,
  tool: EditorTool,
  from: Point,
  style: EditorStyle,
) {
  const make = shapes[tool];
  let to = from;
  let frame = 0;
  let shown = make?.(fabric, from, from, style);
  if (shown) canvas.add(shown);

  function redraw() {
    frame = 0;
    if (shown) canvas.remove(shown);
    shown = make?.(fabric, from, to, style);
    if (shown) canvas.add(shown);
  }
  return {
    moveTo(point: Point) {
      to = point;
      frame ||= requestAnimationFrame(redraw);
    },
    /** Ends the drawing, and answers the shape and its box. Its tool may have been put down meanwhile. */
    end(): { tool: EditorTool; object: FabricObject | undefined; box: PixelRect } {
      if (frame) {
        cancelAnimationFrame(frame);
        redraw();
      }
      return { tool, object: shown, box: rectBetween(from, to) };
    },
  };
}

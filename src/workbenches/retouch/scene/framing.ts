import type { FabricObject } from 'fabric';
import type { Rect, RetouchTool } from '../records';
import type { SceneCore } from './core';
import { paddedUnionRect } from './geometry';
import { boxOf } from './objects';

/** The width of the frame's line. Half of it lies outside the framed part. */
const line = 2;
/** On the screen, a frame is at least so wide or so high. */
const leastFrame = 20;
const looks = { crop: 'rgba(255,255,255,0.12)', snapshot: 'rgba(255,255,255,0.10)' };

/** Lets the user choose a part of the canvas by a frame. All other objects are locked meanwhile. */
export function createFraming({ fabric, canvas, state }: SceneCore, setTool: (tool: RetouchTool) => void) {
  let frame: FabricObject | undefined;
  let held: FabricObject[] = [];

  const keepSelected = () => {
    if (frame) canvas.setActiveObject(frame);
  };

  function end(): void {
    const gone = frame;
    frame = undefined;
    if (!gone) return;
    for (const object of held) object.set({ evented: true, selectable: true });
    held = [];
    canvas.discardActiveObject();
    canvas.remove(gone);
    canvas.uniformScaling = true;
    state.setState({ framing: undefined });
    setTool('select');
  }

  canvas.on('selection:cleared', () => queueMicrotask(keepSelected));

  return {
    begin(framing: 'crop' | 'snapshot', { left, top, width, height }: Rect): void {
      end();
      setTool('select');
      held = canvas.getObjects().filter(object => object.evented);
      for (const object of held) object.set({ evented: false, selectable: false });
      const box = new fabric.Rect({
        left: left - line / 2,
        top: top - line / 2,
        width: Math.max(1, width),
        height: Math.max(1, height),
        fill: looks[framing],
        stroke: '#ffffff',
        strokeWidth: line,
        strokeDashArray: [6, 4],
        strokeUniform: true,
        excludeFromExport: true,
        objectCaching: false,
        lockRotation: true,
        isFrameBox: true,
      });
      box.setControlVisible('mtr', false);
      // Who drags from corner to corner, as if to draw the frame, holds its own corner. The frame stays as it was.
      box.on('modified', ({ transform }) => {
        const { width, height } = boxOf(box);
        const isWide = Math.max(width, height) * canvas.getZoom() >= leastFrame;
        if (isWide || !transform || transform.action === 'drag') return;
        const { left, top, scaleX, scaleY, flipX, flipY } = transform.original;
        box.set({ left, top, scaleX, scaleY, flipX, flipY });
        box.setCoords();
      });
      canvas.add(box);
      frame = box;
      state.setState({ framing });
      canvas.selection = false;
      // Its corners follow the pointer, while pictures keep their shape.
      canvas.uniformScaling = false;
      keepSelected();
      canvas.requestRenderAll();
    },
    /** Removes the frame and answers the framed part. */
    apply(): Rect | undefined {
      const rect = frame && paddedUnionRect([boxOf(frame)], -line / 2);
      end();
      return rect;
    },
    cancel: end,
  };
}

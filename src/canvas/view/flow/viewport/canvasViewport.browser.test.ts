import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasViewport } from '@/canvas/model/records';
import { canvasGround, coversCanvas } from '@/kit/covers/covers';
import { projection } from '../projection/projection';
import { attachPane, canvasViewport } from './canvasViewport';

function place(cover: typeof canvasGround, top: number, height: number) {
  const element = document.createElement('div');
  Object.assign(element.style, {
    position: 'fixed',
    left: 0,
    top: `${top}px`,
    width: '1000px',
    height: `${height}px`,
  });
  document.body.append(element);
  const leave = cover(element);
  onTestFinished(() => {
    if (leave) leave();
    element.remove();
  });
}

test.each([
  ['with room for the card that hangs from its lowest node', 200, 0.2, 500],
  ['no smaller than half the window allows, however tall that card is', 690, 0.19, 350],
])('the whole canvas is shown %s', async (_, cardHeight, leastZoom, floor) => {
  await page.viewport(1000, 700);
  let viewport: CanvasViewport = { x: 0, y: 0, zoom: 1 };
  const { detach } = attachPane({
    element: document.body,
    size: () => ({ width: 1000, height: 700 }),
    viewport: () => viewport,
    moveTo: moved => {
      viewport = moved;
    },
  });
  onTestFinished(detach);
  const nodes = [0, 1200].map(y => node(`at ${y}`, {}, { at: [0, y] }));
  installCanvas({ nodes, selectedNodeIds: [], viewport });
  onTestFinished(projection.start(canvasViewport.visibleBox(), 1));
  place(canvasGround, 0, 700);
  place(coversCanvas('card'), 650, cardHeight);
  canvasViewport.fitView();
  expect(viewport.zoom).toBeGreaterThan(leastZoom);
  expect(1500 * viewport.zoom + viewport.y).toBeLessThan(floor);
});

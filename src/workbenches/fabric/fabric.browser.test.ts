import type { Canvas, StaticCanvas } from 'fabric';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawFabricStrips } from './exactDrawing';
import { loadFabric } from './loadFabric';

const fabric = await loadFabric();

// As on the studio's page.
document.documentElement.lang = 'zh-CN';

function openCanvas<Kind extends StaticCanvas>(kind: new (element: HTMLCanvasElement) => Kind): Kind {
  const box = document.body.appendChild(document.createElement('div'));
  box.style.cssText = 'position: fixed; left: 120px; top: 60px';
  const canvas = new kind(box.appendChild(document.createElement('canvas')));
  canvas.setDimensions({ width: 300, height: 200 });
  onTestFinished(async () => {
    await canvas.dispose();
    box.remove();
  });
  return canvas;
}

/** Puts strips together again, and tells the alpha of single pixels. */
function alphasOf(strips: ImageBitmap[], width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  let top = 0;
  for (const strip of strips) {
    context.drawImage(strip, 0, top);
    top += strip.height;
    strip.close();
  }
  expect(top).toBe(height);
  return (x: number, y: number) => context.getImageData(x, y, 1, 1).data[3];
}

test('typing reaches a text whose canvas stands in a dialog that keeps the focus', async () => {
  const canvas: Canvas = openCanvas(fabric.Canvas);
  const dialog = canvas.wrapperEl.parentElement as HTMLElement;
  const keepFocus = ({ target }: FocusEvent) => {
    if (!dialog.contains(target as Node)) (document.activeElement as HTMLElement).blur();
  };
  document.addEventListener('focusin', keepFocus);
  onTestFinished(() => document.removeEventListener('focusin', keepFocus));
  const text = new fabric.IText('', { left: 40, top: 30 });
  canvas.add(text);
  text.enterEditing();
  await userEvent.keyboard('abc');
  expect(text.text).toBe('abc');
  // An input method shows its window there.
  const field = text.hiddenTextarea?.getBoundingClientRect();
  const { left = 0, top = 0 } = field ?? {};
  expect(left).toBeGreaterThan(150);
  expect(left).toBeLessThan(300);
  expect(top).toBeGreaterThan(80);
  expect(top).toBeLessThan(160);
});

test('where its font is missing, a text is measured and saved in the letters that the page shows', () => {
  const shown = openCanvas(fabric.StaticCanvas).getContext();
  shown.font = 'bold 400px "No Such Font", sans-serif';
  const style = { fontFamily: '"No Such Font", sans-serif', fontWeight: 'bold', fontSize: 400 };
  expect(new fabric.FabricText('¥199', style).width).toBeCloseTo(shown.measureText('¥199').width, 0);
});

test('a large mark is exported with sharp edges, wherever the canvas was scrolled and zoomed to', async () => {
  const canvas = openCanvas(fabric.StaticCanvas);
  canvas.setViewportTransform([0.5, 0, 0, 0.5, -40, 10]);
  const base = new fabric.Rect({ left: 0, top: 0, width: 400, height: 300, strokeWidth: 0 });
  const mark = new fabric.Rect({ left: 10, top: 10, width: 380, height: 280, strokeWidth: 0 });
  const faint = { opacity: 0.5, strokeWidth: 20, stroke: 'red' };
  const clear = new fabric.Rect({ left: 20, top: 20, width: 100, height: 100, ...faint });
  canvas.add(base, mark);
  canvas.renderAll();
  const options = {
    region: { left: 0, top: 0, width: 400, height: 300 },
    size: { width: 4000, height: 3000 },
    filter: (object: object) => object !== base,
  };
  const alpha = alphasOf(await drawFabricStrips(canvas, options), 4000, 3000);
  expect([alpha(99, 1500), alpha(100, 1500), alpha(3899, 1500), alpha(3900, 1500)]).toEqual([0, 255, 255, 0]);
  expect([alpha(2000, 99), alpha(2000, 100), alpha(2000, 2899), alpha(2000, 2900)]).toEqual([0, 255, 255, 0]);
  // Where stroke and fill of a faint mark overlap, it is no denser.
  canvas.remove(mark);
  canvas.add(clear);
  const faintAlpha = alphasOf(await drawFabricStrips(canvas, options), 4000, 3000);
  expect(faintAlpha(350, 700)).toBe(faintAlpha(800, 800));
  expect(canvas.viewportTransform).toEqual([0.5, 0, 0, 0.5, -40, 10]);
});

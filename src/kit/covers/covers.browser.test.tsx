/*
 * Lays real elements over a canvas at fixed pixels and checks the room that is left, the mark on a
 * covered strip, and that repeated calls measure nothing again.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { canvasGround, clearRoom, coversCanvas, coversMoved } from './covers';

const at = (left: number, top: number, width: number, height: number) =>
  ({ position: 'fixed', left, top, width, height }) as const;

test('everybody gets the room that the firmer ones leave, and what lies under a card hides', async () => {
  await page.viewport(1000, 700);
  const screen = (cardTop: number, hasDrawer = false) => (
    <>
      <div ref={canvasGround} style={at(0, 0, 1000, 700)} />
      <div ref={coversCanvas('console')} style={at(100, 500, 800, 200)} />
      <div ref={coversCanvas('card')} style={at(200, cardTop, 400, 200)} />
      {hasDrawer && <div ref={coversCanvas('drawer')} style={at(700, 0, 300, 700)} />}
      <div ref={coversCanvas('strip')} data-testid="strip" style={at(400, 460, 100, 30)} />
    </>
  );
  const { rerender } = await render(screen(100));
  // The card moves with the canvas and doesn't count. The console leaves the room above 500, and
  // then the strip the room above 460.
  expect(clearRoom()).toEqual({ left: 0, top: 0, right: 1000, bottom: 460 });
  // Only rails and drawers come before a card, and none is there yet.
  expect(clearRoom('card')).toEqual({ left: 0, top: 0, right: 1000, bottom: 700 });
  await rerender(screen(100, true));
  expect(clearRoom('card').right).toBe(700);

  const strip = page.getByTestId('strip');
  await expect.element(strip).not.toHaveAttribute('data-gives-way');
  await rerender(screen(280, true));
  // The card now reaches from 280 to 480 and meets the strip at 460. Only its position changed,
  // which neither observer in covers reports.
  coversMoved();
  await expect.element(strip).toHaveAttribute('data-gives-way');
  await rerender(screen(100, true));
  coversMoved();
  await expect.element(strip).not.toHaveAttribute('data-gives-way');

  const measure = vi.spyOn(Element.prototype, 'getBoundingClientRect');
  // Fills the stored measurement, so that the calls below find it ready.
  clearRoom();
  measure.mockClear();
  for (let frame = 0; frame < 100; frame++) clearRoom('bar');
  expect(measure).not.toHaveBeenCalled();
});

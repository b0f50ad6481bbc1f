import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { attachPane } from '@/canvas/view/flow/viewport/canvasViewport';
import { canvasGround, coversCanvas } from '@/kit/covers/covers';
import { FloatingBar } from './barPieces';

const at = (left: number, top: number, width: number, height: number) =>
  ({ position: 'fixed', left, top, width, height }) as const;

test('a bar stays in view with its node, hides with it under a panel, and has the controls make way', async () => {
  await page.viewport(1000, 700);
  const viewport = { x: 0, y: 0, zoom: 1 };
  const size = { width: 1000, height: 700 };
  const { detach } = attachPane({
    element: document.body,
    size: () => size,
    viewport: () => viewport,
    moveTo() {},
  });
  onTestFinished(detach);
  const screen = (nodeLeft: number, hasDrawer = false) => (
    <>
      <div ref={canvasGround} style={at(0, 0, 1000, 700)} />
      <div ref={coversCanvas('controls')} data-testid="controls" style={at(20, 640, 150, 40)} />
      {hasDrawer && <div ref={coversCanvas('drawer')} style={at(700, 0, 300, 700)} />}
      <div className="react-flow__node" data-id="a" style={at(nodeLeft, 660, 300, 300)} />
      <div data-id="a" style={at(nodeLeft, 660, 300, 0)}>
        <FloatingBar label="工具">尺寸</FloatingBar>
      </div>
    </>
  );
  const bar = page.getByRole('toolbar', { name: '工具', includeHidden: true });
  const left = () => bar.element().getBoundingClientRect().left;
  const controls = page.getByTestId('controls');

  const { rerender } = await render(screen(800));
  await expect.poll(left).toBeLessThan(700);
  await rerender(screen(800, true));
  await expect.element(bar).not.toBeVisible();
  await rerender(screen(10, true));
  await expect.element(bar).toBeVisible();
  await expect.element(controls).toHaveAttribute('data-gives-way');
});

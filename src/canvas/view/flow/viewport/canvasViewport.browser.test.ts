import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { startUnasked } from '@/canvas/model/commands/unasked';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { provideShownCanvas } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasViewport } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { canvasGround, coversCanvas, coversMoved, onCoversMoved } from '@/kit/covers/covers';
import { takeShape } from '../../results/takeShape';
import { projection } from '../projection/projection';
import { leastHeadRoom } from './aroundNode';
import { startCanvasFocus } from './canvasFocus';
import { attachPane, canvasPointer, canvasViewport } from './canvasViewport';
import { startWheelZoom } from './wheelZoom';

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

/** Two nodes, one far below the other. Answers how to read the view. */
async function openView(): Promise<() => CanvasViewport> {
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
  return () => viewport;
}

test.each([
  ['with room for the card that hangs from its lowest node', 200, 0.2, 500],
  ['no smaller than half the window allows, however tall that card is', 690, 0.19, 350],
])('the whole canvas is shown %s', async (_, cardHeight, leastZoom, floor) => {
  const view = await openView();
  place(coversCanvas('card'), 650, cardHeight);
  canvasViewport.fitView();
  const viewport = view();
  expect(viewport.zoom).toBeGreaterThan(leastZoom);
  expect(1500 * viewport.zoom + viewport.y).toBeLessThan(floor);
});

test('the whole canvas leaves its upper row room for toolbars, and is no smaller than that takes', async () => {
  const view = await openView();
  canvasViewport.fitView();
  expect(view().y).toBeCloseTo(leastHeadRoom);
});

test('a node that is asked for right after a film has come stays in sight', async () => {
  const view = await openView();
  onTestFinished(startCanvasFocus());
  sendWindowEvent('orvex_reveal_rect', { x: 0, y: 0, width: 300, height: 300 });
  sendWindowEvent('orvex_focus_node', { nodeId: 'at 1200' });
  const asked = view();
  const moved = new Promise<void>(resolve => onTestFinished(onCoversMoved(resolve)));
  coversMoved();
  await moved;
  expect(view()).toEqual(asked);
});

test('the view goes to a new node, and stays where the middle of that shows already', async () => {
  const view = await openView();
  onTestFinished(startCanvasFocus());
  onTestFinished(provideShownCanvas(() => ({ clear: canvasViewport.clearView(), covered: [] })));
  const before = view();
  requestNodeFocus('at 0');
  expect(view()).toEqual(before);
  requestNodeFocus('at 1200');
  expect(view().y).toBeLessThan(-900);
});

/** The user's hand rests, and the canvas may move. */
async function restHand() {
  await vi.advanceTimersByTimeAsync(500);
}

function useClock() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
}

test('the view stays while the hand moves on, and for good once it has pressed something else', async () => {
  const view = await openView();
  useClock();
  onTestFinished(startCanvasFocus());
  const before = view();
  const add = () => revealRect({ x: 300, y: 900, width: 300, height: 300 });
  add();
  for (let step = 0; step < 9; step++) {
    await vi.advanceTimersByTimeAsync(200);
    window.dispatchEvent(new PointerEvent('pointermove'));
  }
  expect(view()).toEqual(before);
  window.dispatchEvent(new PointerEvent('pointerdown'));
  await restHand();
  expect(view()).toEqual(before);
  add();
  await restHand();
  expect(view().y).toBeLessThan(-200);
});

test('the view follows what comes unasked, but not under the user’s hand', async () => {
  const view = await openView();
  onTestFinished(startCanvasFocus());
  onTestFinished(() => {
    canvasPointer.current = null;
  });
  useClock();
  async function add() {
    startUnasked(() => revealRect({ x: 300, y: 600, width: 300, height: 300 }));
    await restHand();
  }
  const before = view();
  canvasPointer.current = { x: 500, y: 300 };
  await add();
  expect(view()).toEqual(before);
  canvasPointer.current = null;
  await add();
  expect(view().y).toBeLessThan(-200);
});

test('the view follows a result that grows past its edge, but not while another node is selected', async () => {
  const view = await openView();
  onTestFinished(startCanvasFocus());
  onTestFinished(provideShownCanvas(() => ({ clear: canvasViewport.clearView(), covered: [] })));
  useClock();
  const grow = async (selected: string) => {
    openDocument.setNodes([node('film', {}, { at: [650, 200] }), node('other')]);
    selectNodes([selected]);
    takeShape('film', { width: 533, height: 300 }, { isAwaited: true });
    await restHand();
    return view().x;
  };
  expect(await grow('other')).toBe(0);
  expect(await grow('film')).toBeLessThan(-180);
});

test.each([
  ['near its card, as far as that stays in sight', 690, -276],
  ['far from its card', 1200, -824],
])('the view follows a result %s', async (_, top, y) => {
  const view = await openView();
  onTestFinished(startCanvasFocus());
  place(coversCanvas('card'), 300, 200);
  useClock();
  revealRect({ x: 0, y: top, width: 300, height: 300 });
  await restHand();
  expect(view().y).toBe(y);
});

test('a notch of the wheel is none of fingers, also when Ctrl was pressed in another window', async () => {
  const view = await openView();
  onTestFinished(startWheelZoom(document.body));
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  onTestFinished(() => focus.mockRestore());
  document.body.dispatchEvent(new WheelEvent('wheel', { deltaY: -100, ctrlKey: true, cancelable: true }));
  await expect.poll(() => view().zoom).toBeGreaterThan(1);
  expect(view().zoom).toBeLessThan(1.2);
});

/*
 * Works the canvas with real mouse and key input: dragging, selecting, grouping, drawing lines,
 * zooming, and finding nodes among thousands. Each test opens its own project through open, which
 * also sets the view, and turns canvas points into window points through at. What happened is then
 * mostly read from the stored document, and from the page where drawing itself is in question. One
 * studio serves all tests, and the scenes use one uploaded picture.
 */
import { connect, group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  readNode,
  screenshot,
  sendEvent,
  viewAtRest,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const { url: image } = await newPicture(studio, '山谷', { width: 400, height: 400 });

const picture = (id: string, x: number, y: number) => node(id, { image, status: 'success' }, { at: [x, y] });
const viewport = { x: 60, y: 80, zoom: 0.5 };

/** Opens a project, with its pictures drawn, at a place where the whole scene is in view. */
async function open(project: Parameters<typeof openProjectWith>[1], place = viewport) {
  await openProjectWith(studio, project);
  // The view is set after the project has opened; the project must be there for its document to
  // take it.
  await page.evaluate(given => TavrelDeveloper?.document.setViewport(given), place);
}

/** Where a point of the canvas is in the window. */
async function at(x: number, y: number): Promise<[number, number]> {
  const pane = await page.locator('.react-flow').boundingBox();
  // The view is read afresh at every call, since drags, zooms and the window's edge move it; a
  // point kept from before such a move would miss. With the default view, canvas point (650, 700)
  // lies 60 + 650 × 0.5 = 385 right of the pane's corner and 80 + 700 × 0.5 = 430 below it.
  const { viewport: view } = await readDocument(studio);
  return [(pane?.x ?? 0) + view.x + x * view.zoom, (pane?.y ?? 0) + view.y + y * view.zoom];
}

const documentNode = (id: string) => readNode(studio, id);
const selection = async () => (await readDocument(studio)).selectedNodeIds;
const links = async () =>
  (await readDocument(studio)).connections.map(({ source, target }) => `${source}→${target}`);

async function holding(key: string, act: () => Promise<void>) {
  await page.keyboard.down(key);
  await act();
  await page.keyboard.up(key);
}

test('a dragged node snaps to its neighbour, joins the group that it is dropped in, and comes back by one undo', async () => {
  const frame = group('g', { at: [1200, 0], style: { width: 900, height: 700 } });
  await open({ nodes: [frame, picture('a', 0, 100), picture('b', 500, 600)] });
  await page.mouse.move(...(await at(650, 700)));
  await page.mouse.down();
  await page.mouse.move(...(await at(650, 690)));
  // The node b is held 150 right of and 100 below its corner, so this point would put it at (1427,
  // 96). That is 4 units short of the top of a, at 100, near enough to snap, and inside the frame
  // that starts at 1200.
  await page.mouse.move(...(await at(1577, 196)), { steps: 6 });
  await page.locator('[data-guide=y]').first().waitFor({ state: 'attached' });
  await screenshot(studio, 'canvas-guides');
  await page.mouse.up();
  // Positions of members count from their group. The frame's top is at 0, so the snapped 100 stays
  // 100; without snapping it would be about 96.
  expect(await documentNode('b')).toMatchObject({ parentId: 'g', position: { y: 100 } });
  expect(await page.locator('[data-guide]').count()).toBe(0);

  await page.keyboard.press('Control+z');
  const back = await documentNode('b');
  // A node outside any group may have a null parent or none at all, and both are read as null
  // here. One undo has to take back the move and the joining together.
  expect([back?.parentId ?? null, back?.position]).toEqual([null, { x: 500, y: 600 }]);
});

test('clicks and a marquee select in order; the selection moves, groups and is deleted together', async () => {
  await open({
    nodes: [picture('a', 0, 0), picture('b', 500, 0), picture('c', 1000, 0), picture('d', 1500, 500)],
  });
  await page.mouse.click(...(await at(1150, 150)));
  // With Control held, the frame adds to the selection. It runs leftwards over b and a, stops
  // short of c at 1000, and ends only 30 pixels from the pane's left edge.
  await holding('Control', async () => drag(studio, await at(600, 420), await at(-60, 200)));
  // At the edge, the frame has moved the view along.
  await viewAtRest(studio);
  // The clicked c keeps its first place and the framed nodes follow it. The order is part of what
  // is checked, so this must not be compared as a set.
  expect(await selection()).toEqual(['c', 'a', 'b']);
  // A click with Control on a node that is already selected takes it out and leaves the order of
  // the others.
  await holding('Control', async () => page.mouse.click(...(await at(150, 150))));
  expect(await selection()).toEqual(['c', 'b']);

  await drag(studio, await at(650, 150), await at(650, 1150));
  const [b, c] = [await documentNode('b'), await documentNode('c')];
  expect(b?.position.y).toBeGreaterThan(700);
  // Both started at y 0, so moving together means ending at the same y. The exact height is left
  // open above, and c must not have shifted sideways.
  expect(c?.position).toEqual({ x: 1000, y: b?.position.y });

  await page.keyboard.press('Control+g');
  await page.getByText('图片组 1').waitFor();
  // A plain click on d, 150 units inside its corner, replaces the selection, so Delete removes d
  // and not the new group.
  await page.mouse.click(...(await at(1650, 650)));
  await page.keyboard.press('Delete');
  await nodeOnCanvas(studio, 'd').waitFor({ state: 'detached' });
});

test('a group that is made smaller lets go of what lies outside, and nothing else moves', async () => {
  const member = (id: string, x: number) => ({ ...picture(id, x, 300), parentId: 'g' });
  await open({
    nodes: [group('g', { style: { width: 1400, height: 800 } }), member('a', 100), member('b', 900)],
  });
  // This point lies between the two members, on the group itself. The click selects the group,
  // whose corner is dragged next.
  await page.mouse.click(...(await at(600, 100)));
  const place = await nodeOnCanvas(studio, 'b').boundingBox();
  // The top left corner goes from (0, 0) to about (700, 100), which leaves a width near 700 of the
  // former 1400. The member a, at 100, is now outside; b, at 900, is still inside.
  await drag(studio, await at(0, 0), await at(700, 100));
  expect((await documentNode('g'))?.style?.width).toBeLessThan(800);
  // On leaving, a changes from a position within the group to one on the canvas. The numbers stay
  // the same because the group stood at (0, 0).
  expect(await documentNode('a')).toMatchObject({ parentId: null, position: { x: 100, y: 300 } });
  // The corner from which b is measured has moved, so its stored position must change by as much
  // to keep it still. Only its place on the screen can show that.
  expect(await nodeOnCanvas(studio, 'b').boundingBox()).toEqual(place);

  await page.keyboard.press('Control+z');
  expect(await documentNode('g')).toMatchObject({ position: { x: 0, y: 0 }, style: { width: 1400 } });
  expect((await documentNode('a'))?.parentId).toBe('g');
});

test('a line dropped anywhere on a node connects it once, and is cut by its button', async () => {
  await open({ nodes: [picture('a', 0, 0), picture('b', 900, 200)] });
  // The pointer first goes to the right side of a, then onto the handle. The line ends 160 units
  // inside b, well away from b's own handle, so the whole node has to accept it.
  async function drawLine() {
    await page.mouse.move(...(await at(280, 150)));
    await nodeOnCanvas(studio, 'a').locator('.react-flow__handle.source > span').hover();
    await page.mouse.down();
    await page.mouse.move(...(await at(1060, 260)), { steps: 5 });
  }
  await drawLine();
  await page.mouse.up();
  expect(await links()).toEqual(['a→b']);
  await drawLine();
  // The refusal must show while the line is still held, before the button is released.
  await page.locator('body.connection-refused').waitFor();
  await page.mouse.up();
  expect(await links()).toEqual(['a→b']);

  // A drag that begins on the line pans, a click selects it.
  const onLine = await at(600, 250);
  await drag(studio, onLine, [onLine[0] + 30, onLine[1] + 20]);
  // The view moves by just the 30 and 20 pixels of the drag; these are window pixels, so the zoom
  // does not scale them.
  await expect
    .poll(async () => (await readDocument(studio)).viewport, patience)
    .toEqual({ ...viewport, x: viewport.x + 30, y: viewport.y + 20 });
  expect(await button(studio, '删除连线').count()).toBe(0);
  // Worked out again, because the drag has moved the view and onLine no longer lies on the line.
  await page.mouse.click(...(await at(600, 250)));
  await screenshot(studio, 'canvas-connection');
  await button(studio, '删除连线').click();
  await page.getByText('已删除连线（可撤销）').waitFor();
  expect(await links()).toEqual([]);
  await page.keyboard.press('Control+z');
  expect(await links()).toEqual(['a→b']);

  // A handle that refuses the line offers no new node; a click on one does, and finds it a free place.
  await drawLine();
  // Just left of b, whose edge is at 900: 16 units away, or 8 pixels at this zoom. A line released
  // over empty canvas could offer a new node, but here it must not.
  await page.mouse.move(...(await at(884, 350)), { steps: 2 });
  await page.mouse.up();
  expect(await page.getByRole('menu').count()).toBe(0);
  await nodeOnCanvas(studio, 'a').hover();
  await nodeOnCanvas(studio, 'a').locator('.react-flow__handle.source > span').click();
  // Waits until the first choice has the focus, which shows that the menu is open and ready for
  // the keyboard.
  await menuRow(studio, '文本节点').and(page.locator(':focus')).waitFor();
  await menuRow(studio, '视频节点').click();
  // A new node is appended, so the last one in the document is the one just made. Its line from a
  // joins the old one, and it stands at y 0, level with a.
  const made = (await readDocument(studio)).nodes.at(-1);
  expect([await links(), made?.position.y]).toEqual([['a→b', `a→${made?.id}`], 0]);
});

test("quick zoom keys all count, and a node's card stays clear of the rail", async () => {
  await open({ nodes: [node('a', { configNode: true })] }, { x: 30, y: 80, zoom: 0.5 });
  await page.mouse.click(...(await at(20, 20)));
  const [card, pane] = [
    page.getByRole('region', { name: '节点工作台' }),
    await page.locator('.react-flow').boundingBox(),
  ];
  await expect.poll(async () => (await card.boundingBox())?.x, patience).toBeGreaterThan(pane?.x ?? 0);
  await page.evaluate(() => {
    // Both keys are sent within one task, and the loop after them holds the page for 800 ms, so no
    // frame can be drawn between the presses or soon after.
    for (const code of ['Equal', 'NumpadAdd'])
      dispatchEvent(new KeyboardEvent('keydown', { code, ctrlKey: true }));
    // A busy machine shows no frame for a while.
    const end = performance.now() + 800;
    while (performance.now() < end);
  });
  // Each press multiplies the zoom by 1.2: 0.5 becomes 0.6 and then 0.72. If the second started
  // from the zoom last drawn, the result would stay at 0.6.
  await expect.poll(async () => (await readDocument(studio)).viewport.zoom, patience).toBeCloseTo(0.72);
});

test('the view that goes to a node is not drawn back by a selected one that it passes', async () => {
  await open({ nodes: [node('a', { configNode: true }), picture('b', 600, 0)] }, { x: 500, y: 150, zoom: 1 });
  await page.mouse.click(...(await at(20, 20)));
  const card = page.getByRole('region', { name: '节点工作台' });
  await card.waitFor();
  // Scrolling far down takes the selected a out of sight, and its card goes with it, though a
  // remains selected.
  await page.mouse.wheel(0, 4000);
  await card.waitFor({ state: 'detached' });
  await sendEvent(studio, 'orvex_focus_node', { nodeId: 'b' });
  const glow = page.locator('.orvex-focus-overlay');
  await glow.waitFor();
  await viewAtRest(studio);
  // The place of b is taken once the view rests. The card of a then comes back, as a is in view
  // again beside b, and its return must not move the view.
  const place = await nodeOnCanvas(studio, 'b').boundingBox();
  await card.waitFor();
  await glow.waitFor({ state: 'detached' });
  expect(await nodeOnCanvas(studio, 'b').boundingBox()).toEqual(place);
});

test('what a zoom brings into view is drawn whole, with its connections', async () => {
  // Four columns, 600 apart, and four rows, 400 apart: n5 has column 1 and row 1 and stands at
  // (600, 400).
  const nodes = Array.from({ length: 16 }, (_, index) =>
    picture(`n${index}`, (index % 4) * 600, (index >> 2) * 400),
  );
  // The slice drops n0 but the index still starts at 0, so n0 leads to n1, n1 to n2 and so on: 15
  // lines for 16 nodes.
  const connections = nodes.slice(1).map(({ id }, index) => connect(`n${index}`, id));
  await open({ nodes, connections }, { x: 20, y: 20, zoom: 1 });
  // Zooming keeps the point under the pointer in place. With the pointer on the grid's first
  // corner, the rest of the grid shrinks into view.
  await page.mouse.move(...(await at(0, 0)));
  await holding('Control', async () => {
    for (let turn = 0; turn < 8; turn++) await page.mouse.wheel(0, 100);
  });
  // Only nodes that hold an img are counted, so an empty box drawn in place of a picture would not
  // pass.
  const drawn = () =>
    Promise.all(['node:has(img)', 'edge'].map(part => page.locator(`.react-flow__${part}`).count()));
  await expect.poll(drawn, patience).toEqual([16, 15]);
});

test('among thousands of nodes one is picked from far away, found again by the finder and the minimap', async () => {
  // Fifty to a row makes 40 rows. At zoom 0.04 the field is about 800 by 640 pixels, and
  // neighbours are 16 pixels apart.
  const nodes = Array.from({ length: 2000 }, (_, index) =>
    picture(`n${index}`, (index % 50) * 400, Math.floor(index / 50) * 400),
  );
  const connections = nodes.slice(1, 1000).map(({ id }, index) => connect(`n${index}`, id));
  await open({ nodes, connections }, { x: 200, y: 40, zoom: 0.04 });
  await page.locator('[data-overview]').waitFor();
  // Column 10 of row 5, and 150 units into the node: 5 × 50 + 10 = 260, hence n260 below.
  await page.mouse.click(...(await at(10 * 400 + 150, 5 * 400 + 150)));
  expect(await selection()).toEqual(['n260']);
  // From this far the nodes are not elements of their own, so the page stays small although a
  // single one can still be picked.
  expect(await page.locator('.react-flow__node').count()).toBeLessThan(5);
  await button(studio, '小地图').click();
  await screenshot(studio, 'canvas-overview');

  await page.getByRole('img', { name: '小地图' }).dblclick();
  await button(studio, '当前缩放 100%，点击调整缩放').waitFor();
  await page.locator('[data-overview]').waitFor({ state: 'hidden' });
  await page.mouse.move(700, 300);
  // At 100% the field is about 16,000 pixels high, so 40,000 pixels of scrolling leave no node in
  // view, which brings up the button for the way back.
  await page.mouse.wheel(0, 40_000);
  await button(studio, '返回节点').click();
  await expect.poll(() => page.locator('.react-flow__node').count(), patience).toBeGreaterThan(0);
  await page.getByText('当前视窗没有节点').waitFor({ state: 'hidden' });
});

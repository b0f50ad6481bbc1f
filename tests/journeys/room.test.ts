import { node } from '@tests/builders/canvas';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { newPicture } from './mediaFiles';
import {
  button,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  screenshot,
  sendEvent,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const card = page.getByRole('region', { name: '节点工作台' });
const consoleBar = page.getByRole('region', { name: '中控台' });

/** The share of an element that the pointer would not reach. */
const coveredShare = (selector: string) =>
  page.evaluate(selector => {
    const element = document.querySelector(selector);
    if (!element) return 1;
    const { left, top, width, height } = element.getBoundingClientRect();
    const spots = Array.from({ length: 400 }, (_, at) => [
      ((at % 20) + 0.5) / 20,
      (Math.floor(at / 20) + 0.5) / 20,
    ]);
    const isFree = ([x = 0, y = 0]: number[]) =>
      element.contains(document.elementFromPoint(left + x * width, top + y * height));
    return 1 - spots.filter(isFree).length / spots.length;
  }, selector);

async function roomUnderToolbar(nodeId: string): Promise<number> {
  const [bar, shown] = await Promise.all([
    page.getByRole('toolbar', { name: '节点工具栏' }).boundingBox(),
    nodeOnCanvas(studio, nodeId).boundingBox(),
  ]);
  return bar && shown ? shown.y - bar.y - bar.height : 0;
}

/** A hand that never rests. The page stirs it by its own clock: on a busy machine, steps of the mouse come too late. */
async function keepHandMoving() {
  const stirring = await page.evaluate(() => {
    let last = new PointerEvent('pointermove');
    window.addEventListener('pointermove', event => {
      last = event;
    });
    const stir = () =>
      document
        .elementFromPoint(last.clientX, last.clientY)
        ?.dispatchEvent(new PointerEvent('pointermove', last));
    return window.setInterval(stir, 50);
  });
  onTestFinished(() => page.evaluate(id => clearInterval(id), stirring));
}

const made = { status: 'success', apiModel: 'gemini-2.5-flash-image', modelName: '香蕉' } as const;

beforeAll(() => logIn(studio));

test('in the smallest window a card is whole and free, and a locked console gives way to it', async () => {
  await page.setViewportSize({ width: 1200, height: 700 });
  const { url } = await newPicture(studio, '海', { width: 640, height: 640 });
  const nodes = [0, 1, 2].map(at => node(`n${at}`, { ...made, image: url }, { at: [at * 400, 0] }));
  await openProjectWith(studio, { nodes });
  await consoleBar.getByRole('button', { name: /^锁定当前状态/ }).click();
  for (const { id } of nodes) {
    await nodeOnCanvas(studio, id).click({ position: { x: 40, y: 40 } });
    await expect.poll(() => coveredShare('.nodewb'), patience).toBe(0);
    // Its name stands in between.
    await expect.poll(() => roomUnderToolbar(id), patience).toBeGreaterThan(20);
    await screenshot(studio, `room-${id}`);
  }
  await page.locator('.react-flow__pane').click({ position: { x: 20, y: 300 } });
  await expect.poll(() => consoleBar.isVisible()).toBe(true);
  await consoleBar.getByRole('button', { name: /^解锁/ }).click();
});

test('under a tall picture the panel that splits it is whole and free', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const { url } = await newPicture(studio, '楼', { width: 720, height: 960 });
  await openProjectWith(studio, { nodes: [node('tall', { image: url })] });
  await nodeOnCanvas(studio, 'tall').click({ position: { x: 40, y: 40 } });
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 400, y: 140, zoom: 1 }));
  await button(studio, '图片分层').hover();
  await menuRow(studio, '自定义拆分').click();
  // Its corners are round.
  await expect.poll(() => coveredShare('section[aria-label="图层分离"]'), patience).toBeLessThan(0.01);
});

test('who goes on with Ctrl from one picture to the next selects what he saw there', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const { url } = await newPicture(studio, '桥', { width: 640, height: 640 });
  const at = { first: [0, 0], right: [400, 0], below: [0, 360] } as const;
  const nodes = Object.entries(at).map(([id, [x, y]]) => node(id, { ...made, image: url }, { at: [x, y] }));
  await openProjectWith(studio, { nodes });
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 200, y: -100, zoom: 1 }));
  const [first, right, below] = await Promise.all(
    nodes.map(({ id }) => placeOn(nodeOnCanvas(studio, id), 0.5, 0.6)),
  );
  if (!first || !right || !below) throw new Error('Not all are on the canvas.');
  await keepHandMoving();
  await page.mouse.click(...first);
  await card.waitFor();
  await page.mouse.move(...right, { steps: 60 });
  await page.mouse.move(...below, { steps: 60 });
  await page.keyboard.down('Control');
  // The first one's card has come to lie there.
  await page.mouse.click(...below);
  await page.mouse.click(...right);
  await page.keyboard.up('Control');
  const selected = async () =>
    (await readDocument(studio)).nodes.flatMap(node => (node.selected ? node.id : []));
  await expect.poll(selected).toEqual(['first', 'right', 'below']);
});

test('who names one picture after the other finds each name where it was', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const { url } = await newPicture(studio, '岛', { width: 640, height: 640 });
  const nodes = [0, 1, 2].map(at => node(`n${at}`, { ...made, image: url }, { at: [at * 400, 0] }));
  await openProjectWith(studio, { nodes });
  // Their cards need more room than there is below.
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 60, y: 260, zoom: 0.9 }));
  const nameOf = ({ id }: { id: string }) => nodeOnCanvas(studio, id).locator('header button').first();
  const places = await Promise.all(nodes.map(each => placeOn(nameOf(each))));
  for (const [at, place] of places.entries()) {
    await page.mouse.click(...place);
    await card.waitFor();
    await page.getByLabel('节点名称').fill(`第${at + 1}张`);
    await page.keyboard.press('Enter');
  }
  const names = async () => (await readDocument(studio)).nodes.map(({ data }) => data.name);
  await expect.poll(names).toEqual(['第1张', '第2张', '第3张']);
});

test('nothing lies on a selected picture at the upper right of the canvas', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const { url } = await newPicture(studio, '岸');
  await openProjectWith(studio, { nodes: [node('shore', { image: url })] });
  await page.mouse.move(640, 300);
  // It takes its picture's shape meanwhile.
  await expect
    .poll(async () => {
      const { x = 0, y = 0, width = 0 } = (await nodeOnCanvas(studio, 'shore').boundingBox()) ?? {};
      const way = [x + width - 1160, y - 100] as const;
      await page.mouse.wheel(...way);
      return Math.hypot(...way);
    }, patience)
    .toBeLessThan(1);
  await nodeOnCanvas(studio, 'shore').click({ position: { x: 20, y: 40 } });
  await page.getByRole('toolbar', { name: '节点工具栏' }).waitFor();
  await expect.poll(() => coveredShare('.react-flow__node[data-id="shore"]'), patience).toBe(0);
  await screenshot(studio, 'room-edge');
});

test('the selected picture leaves room for the chat, and its toolbar for what stands beside it', async () => {
  await page.setViewportSize({ width: 1280, height: 720 });
  const { url } = await newPicture(studio, '滩', { width: 900, height: 300 });
  await openProjectWith(studio, {
    nodes: [
      node('beach', { image: url }, { at: [0, 30] }),
      node('text', { mode: 'TEXT', prompt: '沙滩' }, { at: [670, 0] }),
    ],
  });
  const place = { x: 100, y: 90, zoom: 1 };
  await page.evaluate(given => TavrelDeveloper?.document.setViewport(given), place);
  await nodeOnCanvas(studio, 'beach').click({ position: { x: 20, y: 100 } });
  await page.getByRole('toolbar', { name: '节点工具栏' }).waitFor();
  await expect.poll(() => coveredShare('.react-flow__node[data-id="text"]'), patience).toBe(0);
  await button(studio, '展开 AI 对话').click();
  await expect.poll(() => coveredShare('.react-flow__node[data-id="beach"]'), patience).toBe(0);
  await screenshot(studio, 'room-chat');
  await button(studio, '关闭').click();
});

test('going back to the selected node shows its card whole', async () => {
  const { url } = await newPicture(studio, '湾', { width: 640, height: 640 });
  await openProjectWith(studio, { nodes: [node('bay', { ...made, image: url })] });
  await nodeOnCanvas(studio, 'bay').click({ position: { x: 40, y: 40 } });
  await expect.poll(() => coveredShare('.nodewb'), patience).toBe(0);
  await page.mouse.move(1100, 440);
  await page.mouse.wheel(0, 3000);
  await card.waitFor({ state: 'detached' });
  await sendEvent(studio, 'orvex_focus_node', { nodeId: 'bay' });
  await expect.poll(() => coveredShare('.nodewb'), patience).toBe(0);
});

test('beside an open editor a deleted node comes back by key', async () => {
  const { url } = await newPicture(studio, '湖', { width: 640, height: 640 });
  const nodes = ['drawn', 'other'].map((id, at) => node(id, { image: url }, { at: [at * 400, 0] }));
  await openProjectWith(studio, { nodes });
  await nodeOnCanvas(studio, 'drawn').click({ position: { x: 40, y: 40 } });
  await button(studio, '尺寸').click();
  await nodeOnCanvas(studio, 'other').click({ position: { x: 40, y: 40 } });
  const count = async () => (await readDocument(studio)).nodes.length;
  await page.keyboard.press('Delete');
  await expect.poll(count).toBe(1);
  await page.keyboard.press('Control+z');
  await expect.poll(count).toBe(2);
});

test('a picture that was just paid for appears where its buyer sees it', async () => {
  const { url } = await newPicture(studio, '山', { width: 640, height: 640 });
  await openProjectWith(studio, {
    nodes: [
      node('source', { ...made, image: url, prompt: '一只猫' }),
      node('neighbour', { image: url }, { at: [396, 0] }),
    ],
  });
  await nodeOnCanvas(studio, 'source').click({ position: { x: 40, y: 40 } });
  await card.getByRole('textbox').fill('一只狗');
  await card.getByRole('button', { name: '生成', exact: true }).click();
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(3);
  const { nodes } = await readDocument(studio);
  const id = nodes.at(-1)?.id ?? '';
  await expect.poll(() => coveredShare(`.react-flow__node[data-id="${id}"]`), patience).toBeLessThan(0.5);
  await screenshot(studio, 'room-result');
});

test('what a tool makes of a picture at the upper edge comes out from under the bars of its selection', async () => {
  const { url } = await newPicture(studio, '雾', { width: 640, height: 640 });
  const viewport = { x: 100, y: 0, zoom: 1 };
  await openProjectWith(studio, { nodes: [node('source', { image: url })], viewport });
  await nodeOnCanvas(studio, 'source').waitFor();
  await sendEvent(studio, 'orvex_add_slice_to_canvas', { sourceNodeId: 'source', src: url });
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(2);
  const id = (await readDocument(studio)).nodes[1]?.id;
  await expect.poll(() => coveredShare(`.react-flow__node[data-id="${id}"]`), patience).toBeLessThan(0.05);
});

/** Groups with mouse and keyboard: making, shaping, tidying, running and keeping them. */
import { connect, group, node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import { type CanvasNode, isGroup } from '@/canvas/model/records';
import { newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  drag,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
  screenshot,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const picture = await newPicture(studio, '海边', { width: 600, height: 600 });

beforeAll(() => logIn(studio));

/**
 * The id is also the visible name. With a parentId the position counts from that group's corner
 * instead of the canvas.
 */
const shown = (id: string, x: number, y: number, parentId?: string) =>
  node(id, { name: id, image: picture.url }, { at: [x, y], parentId });
const frame = (id: string, width: number, height: number) => group(id, { style: { width, height } });
const framed = () => ({
  nodes: [
    frame('镜头', 800, 500),
    shown('甲', 50, 100, '镜头'),
    shown('乙', 450, 160, '镜头'),
    // Keeps the group's bar below the toasts.
    shown('远', -600, -400),
  ],
  connections: [connect('甲', '乙')],
});

const nodes = async () => (await readDocument(studio)).nodes;
/**
 * Holds just what a group's commands change and an undo must restore. Selection is left out,
 * because it changes with each click and would make equal states look different.
 */
const outlineOf = ({ id, position, parentId, style, data }: CanvasNode) => ({
  id,
  position,
  parentId: parentId ?? null,
  size: [style?.width, style?.height],
  marks: [data.label, data.colorIndex, data.layout],
});
/**
 * Sorted by id, so that a changed order of the nodes does not count as a difference.
 */
const outline = async () => (await nodes()).map(outlineOf).sort((a, b) => a.id.localeCompare(b.id));
const find = async (id: string) => (await nodes()).find(each => each.id === id);
const chip = (label: string) =>
  studio.page.locator('.react-flow__node-group').getByText(label, { exact: true });
const pick = (id: string) => nodeOnCanvas(studio, id).click({ modifiers: ['Control'] });

async function undoKeys(keys: string) {
  // Without the focus on the canvas, the keys could go to a field or button that was used last.
  await studio.page.getByRole('application', { name: '画布' }).focus();
  await studio.page.keyboard.press(keys);
}

/** Does something, and sees that one undo takes all of it back and one redo brings it again. */
async function asOneStep(act: () => Promise<unknown>) {
  const before = await outline();
  await act();
  // The act has to change the outline, or this runs out of time. What it changes should have
  // settled by then, since the state that the redo must reach is read once, right after.
  await expect.poll(outline, patience).not.toEqual(before);
  const after = await outline();
  await undoKeys('Control+z');
  // An act that left two steps behind would fail here, as a single undo would stop halfway.
  await expect.poll(outline).toEqual(before);
  await undoKeys('Control+Shift+z');
  await expect.poll(outline).toEqual(after);
}

test('grouping, renaming, colouring, arranging, resizing, nesting and tidying are one undo step each', async () => {
  const { page } = studio;
  await openProjectWith(studio, {
    nodes: [shown('甲', 0, 100), shown('乙', 380, 200), shown('丙', 1100, 0)],
    connections: [connect('丙', '甲')],
  });
  await pick('甲');
  await pick('乙');
  await screenshot(studio, 'groups-selection');
  await asOneStep(() => page.getByRole('button', { name: /^打组/ }).click());
  // Still valid in all later steps: the outline contains the ids, so the redo is known to have
  // brought the group back under the same one.
  const groupId = (await nodes()).find(isGroup)?.id ?? '';

  await asOneStep(async () => {
    await chip('图片组 1').dblclick();
    await page.keyboard.type('角色');
    await page.keyboard.press('Enter');
  });
  await asOneStep(async () => {
    await chip('角色').click();
    await button(studio, '更改颜色').click();
    await screenshot(studio, 'groups-colours');
    await button(studio, '蓝色').click();
  });
  await asOneStep(async () => {
    await chip('角色').click();
    await button(studio, '排列方式').click();
    await page.getByText('水平排列').click();
  });
  // Counted from the group's corner, since 乙 is a member by now.
  expect(await find('乙')).toMatchObject({ position: { x: 390, y: 100 } });

  await asOneStep(async () => {
    await chip('角色').click();
    const { x = 0, y = 0, width = 0, height = 0 } = (await nodeOnCanvas(studio, groupId).boundingBox()) ?? {};
    // Pulls the lower right corner of the frame outwards.
    await drag(studio, [x + width, y + height], [x + width + 40, y + height + 30]);
  });
  expect((await find(groupId))?.style?.width).toBeGreaterThan(740);

  await asOneStep(async () => {
    await page.locator('.react-flow__pane').click({ button: 'right', position: { x: 30, y: 30 } });
    await page.getByRole('menuitem', { name: '自动整理' }).click();
  });
  // 丙 began far to the right. It feeds a picture in the group, so tidying puts it on the left,
  // before what it feeds.
  expect((await find('丙'))?.position.x).toBeLessThan((await find(groupId))?.position.x ?? 0);

  await asOneStep(async () => {
    await chip('角色').click();
    await pick('丙');
    await page.keyboard.press('Control+g');
  });
  // The new group goes around the old one: 甲 stays in the inner group, which now has the same
  // parent as 丙.
  expect(await find('甲')).toMatchObject({ parentId: groupId });
  expect((await find(groupId))?.parentId).toBe((await find('丙'))?.parentId);
  await chip('角色').click();
  await screenshot(studio, 'groups-nested');
});

test('in a group a selected picture keeps its lines below the pictures that they pass', async () => {
  await openProjectWith(studio, {
    nodes: [
      frame('镜头', 1100, 450),
      ...['甲', '中', '乙'].map((id, place) => shown(id, 50 + place * 350, 100, '镜头')),
    ],
    connections: [connect('甲', '乙')],
  });
  await pick('甲');
  // 中 lies between the two ends of the line from 甲 to 乙. If selecting 甲 lifted its line above the
  // pictures, this click could hit the line instead.
  await pick('中');
  expect((await readDocument(studio)).selectedNodeIds).toEqual(['甲', '中']);
});

test('a card takes its clicks also where it lies in the frame of a selected group without belonging to it', async () => {
  // 内 covers 50 to 950 across and 80 to 530 down within 外, so 乙 at 450, 160 lies in its frame
  // while being a member of 外 alone.
  await openProjectWith(studio, {
    nodes: [
      frame('外', 1100, 600),
      shown('乙', 450, 160),
      { ...frame('内', 900, 450), position: { x: 50, y: 80 }, parentId: '外' },
      shown('甲', 50, 80, '内'),
    ],
  });
  for (const name of ['外', '内']) {
    await chip(name).click();
    await nodeOnCanvas(studio, '乙').click();
    // Just the card is selected: the click did not go to the group that was selected before it.
    expect((await readDocument(studio)).selectedNodeIds).toEqual(['乙']);
  }
});

test("a group's name and handles are reached also where they lie in the frame of another one", async () => {
  const at = (id: string, x: number, y: number, parentId?: string): CanvasNode => ({
    ...frame(id, 400, 300),
    position: { x, y },
    parentId,
  });
  // The frames are 400 by 300 and overlap on purpose: 下 begins at 280 and so reaches under the
  // lower edge of 上, and 右 begins at 300, before 上 ends at 400.
  await openProjectWith(studio, {
    nodes: [
      at('下', 20, 280),
      at('右', 300, 0),
      at('上', 0, 0),
      at('内', 100, 60, '右'),
      at('旁', 80, 100, '右'),
    ],
  });
  for (const name of ['上', '下', '右', '内', '旁']) {
    await chip(name).click();
    expect((await readDocument(studio)).selectedNodeIds).toEqual([name]);
  }
  await chip('上').click();
  const { x = 0, y = 0, width = 0, height = 0 } = (await nodeOnCanvas(studio, '上').boundingBox()) ?? {};
  // This corner of 上, at 400, 300, lies in the frame of 下, and must still resize 上 rather than
  // move or select the other.
  await drag(studio, [x + width, y + height], [x + width, y + height + 40]);
  expect((await find('上'))?.style?.height).toBeGreaterThan(300);
});

test("a line that runs over a group's name leaves it its clicks, and is cut beside it", async () => {
  const { page } = studio;
  // 远 is placed so that the middle of its line to 甲 runs across the group's name.
  await openProjectWith(studio, {
    nodes: [frame('镜头', 700, 500), shown('甲', 200, 100, '镜头'), shown('远', -345, -400)],
    connections: [connect('远', '甲')],
  });
  const line = page.locator('.react-flow__edge path').last();
  const doubleClick = async (part: number) => {
    const [x = 0, y = 0] = await line.evaluate((path: SVGPathElement, at) => {
      // The point is in the drawing's own coordinates. The screen matrix adds the canvas's pan and
      // zoom, which gives the pixels that the mouse needs.
      const point = path.getPointAtLength(path.getTotalLength() * at);
      const { x, y } = point.matrixTransform(path.getScreenCTM() ?? undefined);
      return [x, y];
    }, part);
    await page.mouse.dblclick(x, y);
  };
  await doubleClick(0.5);
  await page.keyboard.type('开场');
  await page.keyboard.press('Enter');
  // Halfway along, the double click reaches the name and starts renaming, so the line is still
  // there afterwards. At 0.6 it is past the name, and the same gesture cuts the line.
  expect(await find('镜头')).toMatchObject({ selected: true, data: { label: '开场' } });
  const lineCount = async () => (await readDocument(studio)).connections.length;
  expect(await lineCount()).toBe(1);
  await doubleClick(0.6);
  expect(await lineCount()).toBe(0);
});

test('the plus beside a group makes a node that it feeds', async () => {
  const { page } = studio;
  await openProjectWith(studio, framed());
  await chip('镜头').click();
  // The drag is done by hand instead of with the helper, so that the screenshot can be taken
  // before the button is released.
  await button(studio, '引用选中的节点生成').hover();
  await page.mouse.down();
  await page.mouse.move(1200, 200, { steps: 4 });
  await screenshot(studio, 'groups-plus');
  await page.mouse.up();
  await page.getByText('引用选中的 2 个节点生成：').waitFor();
  await page.getByRole('menuitem', { name: '视频节点' }).click();
  // The line from 甲 to 乙 and one new line. The new node is fed by the group as a whole, not by a
  // line from each of its pictures.
  await expect.poll(() => page.locator('.react-flow__edge').count()).toBe(2);
  expect((await readDocument(studio)).connections.at(-1)).toMatchObject({ source: '镜头' });
});

test('a group is run from its bar: the price comes first, and a failed source stops what it feeds', async () => {
  const { page } = studio;
  const recipe = { configNode: true, workbenchModel: 'parlo-image-2-o2' };
  const waiting = (id: string, x: number) =>
    node(id, { ...recipe, name: id, originalPrompt: `${id}的画面` }, { parentId: '镜头', at: [x, 60] });
  // 甲 comes after 乙 in the list but feeds it, so the order of the run has to follow the line. 空
  // has no prompt and is not counted, which is why the dialog speaks of 2 nodes.
  await openProjectWith(studio, {
    nodes: [
      frame('镜头', 1200, 420),
      waiting('乙', 450),
      waiting('甲', 50),
      node('空', recipe, { parentId: '镜头', at: [850, 60] }),
    ],
    connections: [connect('甲', '乙')],
  });
  // The key arrives some time after the login, and a run needs it.
  await page.waitForFunction(() => TavrelDeveloper?.apiConfig().parloApiKey);
  async function run() {
    // The dialog has to name a number as the price before anything is started.
    await button(studio, '整组执行').click();
    await page.getByText(/即将对组内 2 个节点批量生成，预计消耗.*\d/).waitFor();
    await screenshot(studio, 'groups-run');
    await button(studio, '开始执行').click();
  }
  // A toast is gone after some seconds, and gives way to the next: a busy machine would miss it on the screen.
  const toasts = await page.evaluateHandle(() => {
    const heard: string[] = [];
    addEventListener('global-toast', event => heard.push((event as CustomEvent).detail.message));
    return heard;
  });
  const told = (words: RegExp) =>
    expect.poll(() => toasts.jsonValue(), { timeout: 60_000 }).toContainEqual(expect.stringMatching(words));
  await chip('镜头').click();
  // Fails one task only. That is 甲's, as it runs first; 乙 is then skipped instead of being made
  // from nothing, which gives 0, 1 and 1.
  await setFault(studio, { kind: 'task-fails', path: '/runninghub', times: 1 });
  await run();
  await told(/成功 0 个，失败 1 个，跳过 1 个\s*「甲」./);
  await screenshot(studio, 'groups-run-failed');

  const running = page
    .getByRole('toolbar', { name: '分组工具' })
    .filter({ hasText: /执行中 \d\/2/ })
    .getByRole('button', { name: '添加到工具箱', disabled: true });
  // The wait starts together with the run, since the progress could already be over once run has
  // returned. It also asks that the group cannot be saved as a toolbox in the meantime.
  await Promise.all([running.waitFor({ timeout: 60_000 }), run()]);
  await told(/整组执行完成：成功 2 个，失败 0 个，跳过 0 个/);
  // The first is from the run that failed. The skipped 乙 sent nothing then, so its prompt appears
  // once, after the second 甲.
  const prompts = ['甲的画面', '甲的画面', '乙的画面'];
  expect(await sandboxTasks(studio)).toMatchObject(prompts.map(prompt => ({ body: { prompt } })));
});

test('in the smallest window the bar of a group keeps clear of the right rail', async () => {
  const { page } = studio;
  await page.setViewportSize({ width: 960, height: 600 });
  await openProjectWith(studio, framed());
  // At zoom 0.4 the 800 wide group is 320 pixels, from 600 to 920 in a window of 960. A bar placed
  // by the group alone would come close to the right edge.
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 600, y: 40, zoom: 0.4 }));
  await chip('镜头').click();
  const { x = 0, width = 0 } = (await page.getByRole('toolbar', { name: '分组工具' }).boundingBox()) ?? {};
  const rail = await page.getByRole('navigation', { name: '画布工具' }).boundingBox();
  // Put back before the comparison, so that the tests after this one get the usual window even if
  // it fails.
  await page.setViewportSize({ width: 1400, height: 900 });
  expect(x + width).toBeLessThan(rail?.x ?? 0);
});

test('a group is saved as a toolbox, and used in another project after a restart', async () => {
  const { page } = studio;
  await openProjectWith(studio, framed());
  await chip('镜头').click();
  await button(studio, '添加到工具箱').click();
  // A name of blanks counts as no name and is refused, with the dialog still open.
  await page.getByLabel('名称', { exact: true }).fill(' ');
  await button(studio, '保存').click();
  await page.getByText('请填写名称').waitFor();
  await page.getByLabel('名称', { exact: true }).fill('两个镜头');
  // Typed key by key, as the comma is what ends a tag.
  await page.getByLabel('标签').pressSequentially('海,短片');
  await button(studio, '换一张').click();
  await screenshot(studio, 'groups-toolbox-create');
  await button(studio, '从当前画布选').click();
  await screenshot(studio, 'groups-toolbox-picker');
  await page.keyboard.press('Escape');
  await chooseFiles(button(studio, '本地上传'), picture.path);
  await button(studio, '保存').click();
  await page.getByText('已添加到工具箱', { exact: true }).waitFor();

  await button(studio, '更新工具箱').click();
  await page.getByText('短片').waitFor();
  const cover = page.getByRole('button', { name: '两个镜头', pressed: true }).locator('img');
  // The uploaded picture is 600 wide, so 480 shows that a reduced cover was stored.
  await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(480);
  await screenshot(studio, 'groups-toolbox-update');
  await button(studio, '确认').click();
  await page.getByText('工具箱更新成功').waitFor();
  // Read before another project is opened, which has no such group.
  const toolboxId = (await find('镜头'))?.data.toolboxId;

  await page.reload();
  await openProjectWith(studio, { nodes: [] });
  const pane = page.locator('.react-flow__pane');
  const card = page.getByRole('listitem', { name: '两个镜头' });
  await pane.click({ button: 'right', position: { x: 30, y: 30 } });
  await page.getByRole('menuitem', { name: '工具箱' }).click();
  await card.hover();
  const [from, canvas] = [await card.boundingBox(), await pane.boundingBox()];
  if (!from || !canvas) throw new Error('The card or the canvas is not on screen.');
  await asOneStep(async () => {
    await drag(studio, [from.x + 40, from.y + 40], [canvas.x + 120, canvas.y + 120]);
    // Part of the act, because the undo keys need the canvas, and the toolbox window lies over it.
    await button(studio, '关闭').click();
    await card.waitFor({ state: 'detached' });
  });
  const { nodes: [root, first, second] = [], connections } = await readDocument(studio);
  // The group lands where the pointer let go, measured from the canvas's corner, and remembers
  // which toolbox it came from. Its members point to the new group.
  expect([root, first, second]).toMatchObject([
    { data: { toolboxId }, position: { x: 120, y: 120 } },
    { parentId: root?.id },
    { parentId: root?.id },
  ]);
  // The line joins the new copies, so its ends were changed along with the ids.
  expect(connections).toMatchObject([{ source: first?.id, target: second?.id }]);
  await nodeOnCanvas(studio, first?.id ?? '')
    .locator('img')
    .first()
    .waitFor();
  await screenshot(studio, 'groups-toolbox-used');

  // The window remembers its pane.
  await button(studio, '资产库').click();
  await card.getByRole('button', { name: '更多操作' }).click();
  await page.getByRole('menuitem', { name: '编辑信息' }).click();
  await page.getByLabel('标签', { exact: true }).fill('夜景');
  await button(studio, '保存').click();
  await card.getByText('夜景').waitFor();
  await card.getByRole('button', { name: '更多操作' }).click();
  await page.getByRole('menuitem', { name: '删除' }).click();
  await button(studio, '删除').click();
  await page.getByText('还没有工具箱').waitFor();
  // The confirmation closes, and the library's own window stays.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
  await button(studio, '关闭').click();
});

test('a read-only window changes no group, and says why', async () => {
  const name = await openProjectWith(studio, framed());
  const writer = studio.page;
  const page = await studio.context.newPage();
  // The helpers act on studio.page, so from here on they work in the second window. The first
  // stays open and keeps the project for writing.
  studio.page = page;
  await page.goto(writer.url());
  await openProject(studio, name);
  const before = await outline();

  await chip('镜头').dblclick();
  await page.getByText('该项目已在另一个标签页打开，此处为只读').first().waitFor();
  // Neither handles for resizing nor a field for the name: the double click only gave the message.
  expect(await page.locator('.react-flow__resize-control, .react-flow__node-group input').count()).toBe(0);
  await button(studio, '更改颜色').click();
  await button(studio, '红色').click();
  await button(studio, '排列方式').click();
  await page.getByText('垂直排列').click();
  // The buttons can still be clicked, but none of them may open a dialog or menu, or change the
  // outline taken before.
  for (const label of ['整组执行', '转分镜组', '解组', '创建副本', '引用选中的节点生成']) {
    await button(studio, label).click();
  }
  await pick('甲');
  await button(studio, '自动整理').click();
  expect(await page.locator('[role=dialog], [role=menu]').count()).toBe(0);
  expect(await outline()).toEqual(before);
});

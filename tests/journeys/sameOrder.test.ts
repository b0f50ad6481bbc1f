/** What the screen shows is what is ordered, whichever way it is ordered: the practice services tell what they got. */
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { connect, group, node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import {
  button,
  goHome,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  readNode,
  sandboxTasks,
  screenshot,
} from './steps';
import { openStudio } from './studio';

/**
 * One studio serves the whole file; each test opens a project of its own in it, while the list of
 * sandbox tasks goes on growing.
 */
const studio = await openStudio();
const { page } = studio;
const { keyboard } = page;
const bar = page.getByRole('region', { name: '中控台' });
const card = page.getByRole('region', { name: '节点工作台' });
const pane = page.locator('.react-flow__pane');

/** Pictures are told apart by their widths. */
const widths = { 山: 640, 海: 800, 城: 960, 林: 1120 };
/**
 * Heights follow from the widths at 16:9, so 640 gives 360 and 1120 gives 630. Each name ends up
 * with the address of its picture.
 */
const pictures = Object.fromEntries(
  await Promise.all(
    Object.entries(widths).map(async ([name, width]) => [
      name,
      (await newPicture(studio, name, { width, height: (width * 9) / 16 })).url,
    ]),
  ),
);
/**
 * Places stand 320 apart in one row, so place 2 lies at x = 640. The data comes after the image
 * and may replace it.
 */
const picture = (name: keyof typeof widths, at: number, data = {}) =>
  node(name, { image: pictures[name], ...data }, { at: [at * 320, 0] });

beforeAll(() => logIn(studio));

const widthOf = async (address: string) =>
  (await sharp(await (await fetch(address)).arrayBuffer()).metadata()).width;

/** Orders, and answers the words and the widths of the pictures that arrived. */
async function ordered(press: () => Promise<unknown>) {
  // The count beforehand is also the index of the task to come: with 4 tasks so far, the new one
  // is at [4]. This holds as long as nothing else orders in the meantime.
  const before = (await sandboxTasks(studio)).length;
  await press();
  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(before + 1);
  const body = (await sandboxTasks(studio))[before]?.body as Record<string, unknown>;
  // Searches the whole body as text, so it doesn't matter in which field a service takes its
  // pictures. The set drops repeated addresses but keeps the order of first appearance, and
  // Promise.all keeps it too, so the widths tell the order sent.
  const addresses = JSON.stringify(body).match(/https?:[^"]+\.(png|jpg|jpeg|webp)/g) ?? [];
  const pictures = await Promise.all([...new Set(addresses)].map(widthOf));
  return { prompt: String(body.prompt), pictures };
}

const selectNothing = () => pane.click({ position: { x: 300, y: 40 } });

/**
 * The order of the arguments is the order of the clicks, and the tests expect pictures to be
 * numbered by it. Emptying the selection first keeps earlier nodes out.
 */
async function select(first: string, ...others: string[]) {
  await selectNothing();
  await nodeOnCanvas(studio, first).click();
  for (const id of others) await nodeOnCanvas(studio, id).click({ modifiers: ['Control'] });
}

/** The node's card, opened by a click on it. */
async function openCard(id: string) {
  await selectNothing();
  await nodeOnCanvas(studio, id).click({ position: { x: 30, y: 30 } });
  await card.waitFor();
}

/**
 * Exact, since a name otherwise also matches as a part, as in 重新生成 or 生成信息.
 */
const runCard = () => card.getByRole('button', { name: '生成', exact: true }).click();

/**
 * Finds the first node that has an apiModel and isn't excepted, and waits until it has succeeded.
 * Plain pictures from the builder have no apiModel and are passed over. After a second order the
 * first result must be excepted, or it would be found again.
 */
async function result(except: readonly string[] = []) {
  const find = async () =>
    (await readDocument(studio)).nodes.find(({ id, data }) => data.apiModel && !except.includes(id));
  await expect.poll(async () => (await find())?.data.status, patience).toBe('success');
  return (await find())?.id ?? '';
}

test('a prompt that is cut and pasted for the next pictures means those', async () => {
  await openProjectWith(studio, {
    nodes: [picture('山', 0), picture('海', 1), picture('城', 2), picture('林', 3)],
  });
  const prompt = bar.locator('[contenteditable="true"]');
  await select('山', '海');
  await prompt.click();
  // The number says how often the arrow goes down in the list that @ opens: 0 takes the first
  // picture, 1 the second.
  for (const [words, place] of [
    ['让 @', 0],
    ['站在 @', 1],
  ] as const) {
    await keyboard.type(words);
    for (let down = 0; down < place; down++) await keyboard.press('ArrowDown');
    await keyboard.press('Enter');
  }
  await keyboard.press('Control+a');
  await keyboard.press('Control+x');
  // The mentions were made for 山 and 海. Pasted with 城 and 林 selected, they must stand for the new
  // first and second picture, so widths 960 and 1120 have to arrive.
  await select('城', '林');
  await prompt.click();
  await keyboard.press('Control+v');
  // Waits until the pasted mentions stand in the prompt, so that the order doesn't go out with
  // half of it.
  await expect.poll(() => prompt.textContent()).toMatch(/让.*图1.*站在.*图2/);
  const order = await ordered(() => pressRun(studio));
  expect(order).toMatchObject({
    prompt: expect.stringMatching(/^让 @图片1 站在 @图片2/),
    pictures: [widths.城, widths.林],
  });
});

test('a film whose frames were swapped runs the same way from its card, its copy and its group', async () => {
  await openProjectWith(studio, {
    nodes: [
      group('组', { style: { width: 1200, height: 700 } }),
      ...[picture('山', 0), picture('海', 1)].map(each => ({ ...each, parentId: '组' })),
    ],
  });
  await select('山', '海');
  await bar.locator('[data-menu="mode"]').click();
  await page.getByRole('menuitemradio', { name: '视频' }).click();
  await bar.locator('[data-menu="model"]').click();
  await page.getByRole('menuitem', { name: /^Vidu / }).click();
  await page
    .getByRole('menuitemradio', { name: /^Vidu Q3 Pro / })
    .first()
    .click();
  await bar.getByTitle('点击调换首尾帧顺序').click();
  await bar.locator('[contenteditable="true"]').click();
  await keyboard.insertText('从海到山');
  // Selected as 山, 海 and then swapped, so 800 must arrive before 640. The runs from the card and
  // from the copy are held to the same pair.
  const swapped = { pictures: [widths.海, widths.山] };
  expect(await ordered(() => pressRun(studio))).toMatchObject(swapped);
  const film = await result();

  await openCard(film);
  expect(await ordered(runCard)).toMatchObject(swapped);
  const again = await result([film]);

  await nodeOnCanvas(studio, film).click({ button: 'right', position: { x: 30, y: 30 } });
  await menuRow(studio, '创建副本').click();
  // The group, two pictures, the film, its second run and the copy make six.
  await expect.poll(async () => (await readDocument(studio)).nodes.length).toBe(6);
  const copy = (await readDocument(studio)).nodes.at(-1)?.id ?? '';
  // Makes sure that the last node is the copy and not the result of the second run, which would
  // prove nothing about copying.
  expect(copy).not.toBe(again);
  await openCard(copy);
  expect(await ordered(runCard)).toMatchObject(swapped);
});

test('a task that was picked in a card is still the node’s after a restart, also for its group', async () => {
  const film = node(
    '片',
    { mode: 'VIDEO', configNode: true, workbenchModel: 'parlo-vidu-q3-pro', originalPrompt: '两人相遇' },
    { at: [700, 60], parentId: '组' },
  );
  // Places -4 and -2 put the pictures at x = -1280 and -640, outside the group, so the film gets
  // them through its connections alone.
  const name = await openProjectWith(studio, {
    nodes: [group('组', { style: { width: 1200, height: 500 } }), picture('山', -4), picture('海', -2), film],
    connections: [connect('山', '片'), connect('海', '片')],
  });
  await openCard('片');
  await card.getByTitle('选择功能').click();
  await page.getByRole('menuitemradio', { name: /参考图视频|多图生视频/ }).click();
  await pane.click({ position: { x: 300, y: 40 } });
  // The choice must have reached the document before the studio is left and restarted.
  await expect
    .poll(async () => (await readNode(studio, '片'))?.data.pickedTask)
    .toMatchObject({ taskType: 'MULTI_REF' });
  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  await openCard('片');
  expect(await card.getByTitle('选择功能').textContent()).toMatch(/参考图视频|多图生视频/);
  await page.locator('.react-flow__node-group').getByText('组', { exact: true }).click();
  await button(studio, '整组执行').click();
  // What arrived isn't looked at here; ordered serves to wait until the group's task has reached
  // the sandbox, after which the node is read.
  await ordered(() => button(studio, '开始执行').click());
  expect((await readNode(studio, '片'))?.data).toMatchObject({
    taskType: 'MULTI_REF',
    refNodeIds: ['山', '海'],
  });
});

// The failed node still lists three references and mentions the second and third, but 山 has no
// connection any more. The retry must count 海 as 1 and 城 as 2, in the words as well as in the
// pictures.
test('the retry after a picture was disconnected counts the others anew', async () => {
  await openProjectWith(studio, {
    nodes: [
      picture('山', 0),
      picture('海', 1),
      picture('城', 2),
      node(
        '图',
        {
          mode: 'IMAGE',
          apiModel: 'parlo-image-2-o2',
          taskType: 'IMG2IMG',
          status: 'error',
          errorMessage: '参考图未通过审核',
          originalPrompt: '让@图片2 站在 @图片3 里',
          mentionedNodes: { 图片2: '海', 图片3: '城' },
          prompt: '让图片2 站在 图片3 里',
          references: (['山', '海', '城'] as const).map(id => ({
            source: 'canvas-node',
            nodeId: id,
            imageUrl: pictures[id],
          })),
        },
        { at: [320, 400] },
      ),
    ],
    connections: [connect('海', '图'), connect('城', '图')],
  });
  const retry = nodeOnCanvas(studio, '图').getByRole('button', { name: '重试' });
  expect(await ordered(() => retry.click())).toMatchObject({
    prompt: '让@图片1 站在 @图片2 里',
    pictures: [widths.海, widths.城],
  });
});

// The node shows 海 but was made from 山, so width 640 proves that the recipe sends its reference
// and not the picture it is saved from. The style's words are missing in originalPrompt, so they
// must come back through the style.
test('a recipe orders the style and the library picture with which it was made', async () => {
  const made = {
    apiModel: 'parlo-image-2-o2',
    mode: 'IMAGE',
    taskType: 'IMG2IMG',
    status: 'success',
    originalPrompt: '@小明 在跑步',
    prompt: '@图片1 在跑步, 单色线稿风格，简洁轮廓，单色画风格',
    style: '单色线稿',
    references: [
      { source: 'asset', assetId: 'ming', imageUrl: pictures.山, displayName: '小明', mentionName: '小明' },
    ],
  } as const;
  await openProjectWith(studio, { nodes: [picture('海', 0, made)] });
  await nodeOnCanvas(studio, '海').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '保存到资产库').click();
  await page.getByLabel('资产名称').fill('跑步');
  await button(studio, '确认保存').click();
  await page.getByText('已加入资产配方').waitFor();
  await goHome(studio);
  // The new project is empty, so the first node found in it below is the one that the recipe made.
  await newProject(studio, '配方的项目');
  await button(studio, '资产库').click();
  const library = page.getByRole('dialog', { name: '资产管理' });
  await library.getByRole('button', { name: /资产配方/ }).click();
  await library.getByRole('listitem', { name: '跑步' }).click();
  await page.getByRole('dialog', { name: '配方详情' }).getByRole('button', { name: '使用该配方' }).click();
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBeGreaterThan(0);
  const [own] = (await readDocument(studio)).nodes;
  await openCard(own?.id ?? '');
  const order = await ordered(runCard);
  expect(order).toMatchObject({
    prompt: expect.stringMatching(/^@图片1 在跑步.*单色线稿/),
    pictures: [widths.山],
  });
});

// The source node holds two pictures and first sends the chosen one, 山. After the choice moves to
// the second, the details must announce the change and the rerun must send 海, so 640 turns into
// 800.
test('重新生成 shows the pictures that it sends, where the result was made from others', async () => {
  const images = [pictures.山, pictures.海] as string[];
  await openProjectWith(studio, { nodes: [node('两张', { images, selectedImageIndex: 0 })] });
  await select('两张');
  await bar.locator('[contenteditable="true"]').click();
  await keyboard.insertText('日落');
  expect(await ordered(() => pressRun(studio))).toMatchObject({ pictures: [widths.山] });
  const made = await result();
  const details = page.getByRole('region', { name: '生成信息' });
  // Opens the card anew each time, and waits for the reference to show before anything in the
  // details is counted or pressed.
  const showDetails = async () => {
    await openCard(made);
    await button(studio, '生成信息').click();
    await details.getByText('参考图 1').first().waitFor();
  };
  await showDetails();
  expect(await details.getByRole('list', { name: '参考素材' }).count()).toBe(1);

  // The result's toolbar may lie over the other node's buttons.
  await selectNothing();
  await page.getByTitle('展开多图').click();
  await page.getByAltText('Image 2').click();
  await page.getByTitle('收起多图').click();
  await showDetails();
  await screenshot(studio, 'rerun-changes');
  // The notice must be there before the order, so the user is told of the change before it is
  // sent.
  await details.getByText('重新生成：连入的文字或素材有改动，本次按现在的内容生成').waitFor();
  const again = () => details.getByRole('button', { name: '重新生成' }).click();
  expect(await ordered(again)).toMatchObject({ pictures: [widths.海] });
});

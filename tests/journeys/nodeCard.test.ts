/*
 * Works in the card that opens on a single canvas node, where the prompt, model and parameters of
 * that node are set. Each test opens a fresh project through addNode, which leaves the focus in
 * the prompt, so typing can start at once. A run goes through runWith, which checks that the
 * result lands in the same node and that exactly one task was paid for. The last two tests settle
 * which keys and gestures belong to the card and which to the canvas.
 */
import { node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  logIn,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const { keyboard, mouse } = page;
const card = page.getByRole('region', { name: '节点工作台' });
const field = card.getByRole('textbox');
const control = (name: string | RegExp) => card.getByRole('button', { name, exact: true });
/**
 * A node added by addNode stands after those that the project was opened with, so the last one is
 * the node under test.
 */
const ownNode = async () => (await readDocument(studio)).nodes.at(-1);

beforeAll(() => logIn(studio));

async function addNode(kind: string, nodes: CanvasNode[] = []) {
  await openProjectWith(studio, { nodes });
  // So near the edge that the canvas has to move for the card.
  await mouse.dblclick(1000, 110);
  await menuRow(studio, kind).click();
  // The callers type without clicking first, so the prompt itself must hold the focus before this
  // returns.
  await field.and(page.locator(':focus')).waitFor();
}

async function chooseModel(group: string, name: string) {
  await card.getByTitle('选择生成通道').click();
  await page.getByRole('menuitem', { name: new RegExp(`^${group} `) }).click();
  await page
    .getByRole('menuitemradio', { name: new RegExp(`^${name} `) })
    .first()
    .click();
}

/** Waits until the node itself holds the stored result, and answers what the services were asked for. */
async function runWith(press: () => Promise<void>, medium: 'image' | 'video' | 'audio') {
  // Both are taken before the press. The id shows that the result fills this node and not a new
  // one, and the old count is the index of the new task: after three tasks it is at index 3.
  const [id, paid] = [(await ownNode())?.id, (await sandboxTasks(studio)).length];
  await press();
  await expect
    .poll(ownNode, patience)
    .toMatchObject({ id, data: { [medium]: expect.stringMatching(/^asset:/) } });
  const tasks = await sandboxTasks(studio);
  // An exact count catches a second order, which matters where the button is double-clicked.
  expect(tasks).toHaveLength(paid + 1);
  return tasks[paid]?.body;
}

test('an empty picture node runs with a picked reference, a mention, a style and its ratio', async () => {
  const sea = await newPicture(studio, '海');
  await addNode('图片节点', [node('sea', { image: sea.url, name: '海边' })]);
  await control(/^从画布选择参考/).click();
  // Force skips Playwright's own checks on whether the node can be clicked.
  await nodeOnCanvas(studio, 'sea').click({ force: true, position: { x: 30, y: 30 } });
  await control('退出「从画布选择参考」').click();
  await control(/^图生图/).waitFor();
  await control('风格').click();
  await button(studio, '插画卡通').click();
  await keyboard.press('Escape');
  await card.getByTitle('参数设置').click();
  await button(studio, '9:16').click();
  await keyboard.press('Escape');
  await field.click();
  // The second press closes the picker, which would take the next Enter.
  await control(/^@/).dblclick();
  expect(await control(/^@/).getAttribute('aria-pressed')).toBe('false');
  // Typing sends real key events for the @ that opens the picker, where insertText would give an
  // input event alone. Enter then takes the first suggestion, which becomes 图片1 in the prompt.
  await keyboard.type('猫坐在@');
  await keyboard.press('Enter');
  expect(await runWith(() => control('生成').dblclick(), 'image')).toMatchObject({
    prompt: '猫坐在@图片1, 插画风格，卡通渲染，鲜艳色彩',
    aspect_ratio: '9:16',
    image_urls: [expect.stringMatching(/\.png$/)],
  });
});

test('an empty video node runs with the chosen model and parameters', async () => {
  await addNode('视频节点');
  await keyboard.insertText('雨夜的霓虹街道');
  await chooseModel('Vidu', 'Vidu Q3 Pro');
  // A dialog of the card keeps the focus.
  await control('运镜').click();
  await page.getByRole('button', { name: /^环绕观察/ }).click();
  await page.locator('[aria-modal] :focus').waitFor();
  await button(studio, '完成').click();
  await card.getByTitle('参数设置').click();
  await page.getByRole('slider', { name: '时长' }).press('ArrowLeft');
  await button(studio, '1080p').click();
  await expect.poll(() => card.getByText(/^¥\d/).first().textContent(), patience).toBe('¥0.24');
  // This run is started with Enter in the prompt, where the other tests press the button.
  const body = JSON.stringify(await runWith(() => field.press('Enter'), 'video'));
  for (const sent of [/雨夜的霓虹街道, 环绕观察/, /q3-pro/, /"1080p"/, /"duration":"?4\b/])
    expect(body).toMatch(sent);
});

test('an empty sound node keeps its words and its voice while the card is closed', async () => {
  await addNode('音频节点');
  await chooseModel('语音合成', 'MiniMax 语音 HD');
  await card.getByTitle('参数设置').click();
  await button(studio, '悲伤').click();
  await keyboard.press('Escape');
  await field.click();
  await keyboard.insertText('海边的风很大');
  // A click on the bare canvas closes the card. Waiting for it to be detached makes sure that the
  // field found afterwards belongs to a newly opened card.
  await mouse.click(200, 200);
  await card.waitFor({ state: 'detached' });
  await nodeOnCanvas(studio, (await ownNode())?.id ?? '').click({ position: { x: 20, y: 20 } });
  await field.waitFor();
  expect(await runWith(() => control('生成').click(), 'audio')).toMatchObject({
    text: '海边的风很大',
    extra: { emotion: 'sad' },
  });
});

test('Delete, undo, copy and paste mean a node that was just added, though its prompt has the focus', async () => {
  const countNodes = async () => (await readDocument(studio)).nodes.length;
  // Each round starts from one node in a new project. Delete and undo both leave none, and copy
  // and paste leave two.
  for (const [keys, left] of [
    [['Delete'], 0],
    [['Control+z'], 0],
    [['Control+c', 'Control+v'], 2],
  ] as const) {
    await addNode('图片节点');
    for (const key of keys) await keyboard.press(key);
    await expect.poll(countNodes).toBe(left);
  }
});

test('keys, wheel and drags in the card leave the canvas alone', async () => {
  await addNode('图片节点');
  const canvas = async () => {
    const { nodes, selectedNodeIds, viewport } = await readDocument(studio);
    // These are the parts of the document that a stray key, wheel turn or drag would change. The
    // text of the prompt is left out, since it is meant to change.
    return { places: nodes.map(({ position }) => position), selectedNodeIds, viewport };
  };
  // The card records nothing while it settles, just after it has opened.
  await expect.poll(() => keyboard.type('猫').then(() => control('撤销').isEnabled()), patience).toBe(true);
  const [before, typed] = [await canvas(), await field.textContent()];
  // The undo has to act on the words alone. If the canvas took it, the added node would go.
  await keyboard.press('Control+z');
  await expect.poll(() => field.textContent()).not.toBe(typed);
  await keyboard.press('Control+Shift+z');
  await expect.poll(() => field.textContent()).toBe(typed);

  const { x = 0, y = 0, width = 0, height = 0 } = (await card.boundingBox()) ?? {};
  const blank: [number, number] = [x + width / 2, y + 30];
  // Each press leaves the focus in another part of the card: on its blank area, on a button, or
  // where the model menu was. The keys that follow would delete, copy or undo the node if the
  // canvas heard them. The pattern \S+ stands for whatever model comes first in the group.
  for (const press of [
    () => mouse.dblclick(...blank),
    () => control(/^数量/).click(),
    () => chooseModel('香蕉', '\\S+'),
  ]) {
    await press();
    for (const key of ['Backspace', 'Delete', 'Control+d', 'Control+z']) await keyboard.press(key);
  }
  await mouse.move(...blank);
  await mouse.wheel(0, 200);
  // With Control held, the wheel would zoom the canvas.
  await keyboard.down('Control');
  await mouse.wheel(0, -200);
  await keyboard.up('Control');
  await drag(studio, blank, [x - 100, y - 100]);
  // The corner is pulled 20 pixels to the right, and the card becomes 40 wider, two for each pixel
  // of the drag.
  await drag(studio, [x + width - 4, y + height - 4], [x + width + 16, y + height + 50]);
  await expect.poll(async () => (await card.boundingBox())?.width).toBe(width + 40);
  expect(await canvas()).toEqual(before);

  // Once the node itself is clicked, Delete means the node again, so the keys were kept from the
  // canvas and not switched off.
  await nodeOnCanvas(studio, before.selectedNodeIds[0] ?? '').click({ position: { x: 20, y: 20 } });
  await keyboard.press('Delete');
  await expect.poll(ownNode).toBeUndefined();
});

/*
 * Walks through the tools around the canvas: node search, the two histories, the lightbox and the
 * project menus. One studio and page serve all tests, and each test opens a project of its own
 * with a fixed viewport. Actions go through real mouse and key input, and the outcome is read
 * either from what is drawn on the screen or from the project document.
 */
import { readFile, rm } from 'node:fs/promises';
import { group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  chooseInProjectMenu,
  drag,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  sendEvent,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
/**
 * At zoom 1 a drag by a number of screen pixels moves a node by the same number of canvas units.
 */
const viewport = { x: 0, y: 0, zoom: 1 };

const nodeIds = async () => (await readDocument(studio)).nodes.map(({ id }) => id);

/**
 * `all()` does not wait: a node that is not drawn gives an empty list and so false, and the
 * caller's poll asks again. Only the horizontal position counts. With a middle of 640, a box at
 * 500 that is 300 wide passes, since 640 lies between 500 and 800.
 */
async function isInMiddle(id: string) {
  const [box] = await Promise.all((await nodeOnCanvas(studio, id).all()).map(shown => shown.boundingBox()));
  const middle = await page.evaluate(() => innerWidth / 2);
  return Boolean(box && box.x < middle && middle < box.x + box.width);
}

test('a node is found by search and by either history', async () => {
  const { url } = await newPicture(studio, '海边');
  // The nodes stand 1500 apart, so having one of them in the middle tells it from its neighbours.
  const pictures = Array.from({ length: 13 }, (_, at) =>
    node(`p${at}`, { image: url, prompt: `镜头 ${at} 号` }, { at: [at * 1500, 0] }),
  );
  // The card is hidden and lies at -9000, far from its deck at -3000, so a search that went to the
  // card's own place would miss the deck.
  const deck = [
    node('deck', { foldStack: { memberIds: ['card'], anchor: { x: -3000, y: 0 } } }, { at: [-3000, 0] }),
    node('card', { name: '备选', foldedInto: 'deck' }, { at: [-9000, 0], hidden: true }),
  ];
  await openProjectWith(studio, {
    nodes: [group('第二幕', { at: [0, 3000] }), ...pictures, ...deck],
    viewport,
  });

  const search = page.getByRole('dialog', { name: '节点搜索' });
  await button(studio, '节点目录').click();
  await page.keyboard.type('没有');
  await search.getByText('无匹配节点').waitFor();
  await page.keyboard.press('Escape');
  // Typed without opening the search again: Escape took back the query, not the dialog. The text
  // fits pictures 1, 10, 11 and 12, so one step down from the first lands on p10.
  await page.keyboard.type('镜头 1');
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect.poll(() => isInMiddle('p10'), patience).toBe(true);
  await page.locator('.react-flow__node.selected[data-id="p10"]').waitFor();

  await button(studio, '节点目录').click();
  await search.getByRole('button', { name: '分组' }).click();
  // Playwright refuses to click when several elements match, so this also proves that the filter
  // leaves a single option.
  await search.getByRole('option').click();
  await expect.poll(() => isInMiddle('第二幕'), patience).toBe(true);

  // While pinyin is composed, Enter and Escape are the input method's. A folded card is found in its deck.
  await button(studio, '节点目录').click();
  // Playwright's keyboard cannot compose text, so the composition goes through the DevTools
  // protocol. Key code 229 is what browsers report for a key the input method is handling.
  const inputMethod = await studio.context.newCDPSession(page);
  await inputMethod.send('Input.imeSetComposition', { text: '备', selectionStart: 1, selectionEnd: 1 });
  for (const key of ['Enter', 'Escape'])
    await inputMethod.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode: 229 });
  await page.keyboard.insertText('备选');
  // The committed text replaces the composed character; a search that had acted on Enter or Escape
  // would have left or lost it.
  expect(await search.locator('input').inputValue()).toBe('备选');
  await page.keyboard.press('Enter');
  await expect.poll(() => isInMiddle('deck'), patience).toBe(true);

  await button(studio, '历史').hover();
  await page.getByRole('option', { name: '镜头 12 号' }).click();
  await expect.poll(() => isInMiddle('p12'), patience).toBe(true);

  await button(studio, '生成历史').click();
  await button(studio, '放大').click();
  await button(studio, '下一页').click();
  await button(studio, '镜头 0 号').click();
  await expect.poll(() => isInMiddle('p0'), patience).toBe(true);
});

test('the lightbox shows a copy, then the original, holds the keys back, and tells of a deleted file', async () => {
  // The original is 4000 wide, so the natural width of the shown image tells the copy from the
  // original.
  const picture = await newPicture(studio, '山谷', { width: 4000, height: 2400 });
  const gone = await newPicture(studio, '删掉的');
  await openProjectWith(studio, { nodes: [node('a', { image: picture.url }, { at: [300, 100] })], viewport });
  const lightbox = page.locator('.lightbox');
  const shownPixels = () => lightbox.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth);

  await nodeOnCanvas(studio, 'a').locator('img').first().waitFor();
  await nodeOnCanvas(studio, 'a').dblclick();
  await lightbox.locator('img').hover();
  expect(await page.getByRole('dialog').count()).toBe(1);
  expect(await shownPixels()).toBeLessThan(4000);
  for (let step = 0; step < 4; step++) await page.mouse.wheel(0, -100);
  // Four wheel steps reach 157%, the same as four factors of 1.12 (1.12 to the fourth is about
  // 1.57).
  await lightbox.getByText('157%').waitFor();
  await expect.poll(shownPixels, patience).toBe(4000);
  // `e` is the horizontal shift of the transform in pixels. The drag goes from 600 to 720, so it
  // must grow by 120 in spite of the zoom.
  const offset = () => lightbox.locator('img').evaluate(image => new DOMMatrix(image.style.transform).e);
  const before = await offset();
  await drag(studio, [600, 400], [720, 400]);
  await expect.poll(offset, patience).toBeCloseTo(before + 120);
  await page.mouse.dblclick(720, 400);
  await lightbox.getByText('157%').waitFor({ state: 'detached' });
  // The double-click was made on node a, so a Delete that got through to the canvas could remove
  // it; the document is checked for that afterwards.
  for (const key of ['Delete', 'Escape']) await page.keyboard.press(key);
  await lightbox.waitFor({ state: 'detached' });
  expect(await nodeIds()).toEqual(['a']);

  // The file goes only after its address is known, so the lightbox is sent to a picture that did
  // exist.
  await rm(gone.path);
  await sendEvent(studio, 'orvex_open_lightbox', { imageUrl: gone.url });
  await lightbox.getByText('原文件已删除').waitFor();
  await page.mouse.click(20, 300);
  await lightbox.waitFor({ state: 'detached' });
});

test('the project menus snap to the grid, export, clear, and import', async () => {
  const name = await openProjectWith(studio, {
    nodes: [node('a', { mode: 'TEXT', prompt: '开场' }, { at: [303, 107] })],
    viewport,
  });
  await button(studio, '项目管理').click();
  await page.getByRole('menuitemcheckbox', { name: '网格吸附' }).click();
  await page.keyboard.press('Escape');
  const { x = 0, y = 0 } = (await nodeOnCanvas(studio, 'a').boundingBox()) ?? {};
  // The node moves by 133 and 51, from 303, 107 to 436, 158. Neither is a multiple of 20, so the
  // remainders below are zero only if snapping works.
  await drag(studio, [x + 100, y + 100], [x + 233, y + 151]);
  const { position } = (await readDocument(studio)).nodes[0] ?? node('none');
  // Rules out a node that was merely rounded down to 300 where it stood.
  expect(position.x).toBeGreaterThan(303);
  expect([position.x % 20, position.y % 20]).toEqual([0, 0]);

  // Listening starts before the menu is pressed, otherwise a quick download could be over before
  // anybody waits for it.
  const download = page.waitForEvent('download');
  await chooseInProjectMenu(studio, '导出项目 (JSON)');
  const file = `${studio.folder}/exported.json`;
  await (await download).saveAs(file);
  expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({
    projectName: name,
    nodes: [{ position }],
  });

  await chooseInProjectMenu(studio, '清空画布');
  // The first press only asks for confirmation, so the node must still be there.
  expect(await nodeIds()).toEqual(['a']);
  // The second press must come within seconds, also on a busy machine.
  await menuRow(studio, '再次点击确认清空').dispatchEvent('click');
  await page.getByRole('region', { name: '开始创作' }).waitFor();
  await page.keyboard.press('Control+z');
  expect(await nodeIds()).toEqual(['a']);
  await page.keyboard.press('Control+Shift+z');
  expect(await nodeIds()).toEqual([]);

  await button(studio, '项目').click();
  await chooseFiles(menuRow(studio, '导入项目'), file);
  await expect.poll(nodeIds, patience).toEqual(['a']);
});

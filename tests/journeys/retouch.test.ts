import { beforeAll, expect, test } from 'vitest';
import type { Box } from '@/canvas/model/geometry';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
  sendEvent,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const settings = page.getByRole('complementary', { name: '修图设置' });
const history = page.getByRole('list', { name: '生图历史' });

beforeAll(() => logIn(studio));

const stage = page.getByRole('toolbar', { name: '标注工具' });

test('what was drawn and written on a photo is sent once; its result waits in the history and is inserted', async () => {
  const [photo, door] = [await newPicture(studio, '窗户'), await newPicture(studio, '木门')];
  const name = await openProjectWith(studio, {
    nodes: [
      node('photo', { image: photo.url }),
      node('door', { image: door.url, name: '木门' }, { at: [400, 0] }),
    ],
  });
  const paid = (await sandboxTasks(studio)).length;
  await nodeOnCanvas(studio, 'photo').click({ position: { x: 30, y: 60 } });
  await page.getByRole('button', { name: '在图上画箭头写字说明想法' }).click();
  await stage.waitFor();
  const { x, y, width, height } = (await page.locator('.upper-canvas').boundingBox()) as Box;
  const [middle, centre] = [x + width / 2 + 100, y + height / 2];

  await page.keyboard.press('c');
  await drag(studio, [middle - 120, centre - 80], [middle, centre]);
  const typing = await page.context().newCDPSession(page);
  await typing.send('Input.imeSetComposition', { text: 'huan', selectionStart: 4, selectionEnd: 4 });
  await typing.send('Input.insertText', { text: '换成木门' });
  await page.mouse.click(middle, y + height - 90);
  await page.keyboard.press('r');
  await drag(studio, [middle + 20, centre + 20], [middle + 90, centre + 90]);

  await settings.getByRole('button', { name: '截图' }).click();
  await button(studio, '确认截图').click();
  await settings.getByRole('img', { name: '画布截图' }).waitFor();
  await button(studio, '添加参考图').click();
  await page.getByRole('menuitem', { name: '从当前画布选' }).click();
  await page.getByRole('dialog', { name: '从当前画布选择图片' }).getByText('木门').click();
  await button(studio, '添加').click();
  await page.getByRole('textbox', { name: '修图提示词（可选）' }).click();
  await page.keyboard.insertText('样式照');
  await page.keyboard.type('@');
  await page.getByRole('option', { name: '参考图1' }).click();
  await settings.getByRole('button', { name: '生成' }).dblclick();

  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(paid + 1);
  const sent = JSON.stringify((await sandboxTasks(studio)).at(-1));
  expect(sent).toMatch(/第 3 张起的 1 张是参考图.*样式照@参考图1.*箭头所指的那一个对象：换成木门/);
  const result = async () => (await readDocument(studio)).nodes.find(({ data }) => data.retouchDraftOf);
  await expect.poll(result, patience).toMatchObject({ hidden: true, data: { status: 'success' } });

  await button(studio, '关闭AI修图面板').click();
  await page.getByText(/^修图结果在「AI修图」的「历史」里/).waitFor();
  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  expect(await result()).toMatchObject({ hidden: true });
  // The canvas has made room for the draft, and the photo may lie out of sight.
  await sendEvent(studio, 'orvex_open_image_editor', {
    nodeId: 'photo',
    imageUrl: photo.url,
    mode: 'retouch',
  });
  await stage.waitFor();
  await settings.getByRole('tab', { name: '历史' }).click();
  await history.getByRole('button', { name: '复用' }).click();
  await settings.getByRole('img', { name: '画布截图' }).waitFor();
  await button(studio, '预览参考图 1').waitFor();
  expect(await page.getByRole('textbox', { name: '修图提示词（可选）' }).textContent()).toContain('样式照');

  await settings.getByRole('tab', { name: '历史' }).click();
  await history.getByRole('button', { name: '插入画布' }).click();
  await expect.poll(result).not.toMatchObject({ hidden: true });
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo' }]);
});

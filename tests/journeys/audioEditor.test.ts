/*
 * Drives the audio tools on the canvas: cutting, changing speed and joining, then the project's
 * originality dialog and the shared look settings. The first two tests belong together, since the
 * second counts the nodes that the first has left in the project. The third opens an empty project
 * of its own and needs only the login. Results are read from the stored document, not from the
 * screen.
 */
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { node } from '../builders/canvas';
import { newSound } from './mediaFiles';
import {
  button,
  chooseFiles,
  drag,
  logIn,
  nodeOnCanvas,
  openProjectWith,
  patience,
  placeOn,
  readDocument,
  screenshot,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

/** Beside the player's controls, which leave the node as it is. */
const select = (id: string) => nodeOnCanvas(studio, id).click({ position: { x: 20, y: 20 } });

beforeAll(() => logIn(studio));

/** What the nodes say that stand beside the given ones. */
async function results(...given: string[]) {
  const { nodes } = await readDocument(studio);
  const made = nodes.filter(({ id }) => !given.includes(id));
  // Sorted, so that the order in which nodes were made does not matter. By character code 变 comes
  // before 截, which is why the speed result leads the list further down.
  return made.map(({ data }) => (data as CanvasNodeData).prompt).sort();
}

test('a sound is cut and re-timed on the canvas, and joined with a file and another node', async () => {
  const [sea, wind] = [await newSound(studio, '海'), await newSound(studio, '风')];
  const sound = (id: string, url: string, x: number) =>
    node(id, { mode: 'AUDIO', audio: url, status: 'success', name: id }, { at: [x, 0] });
  await openProjectWith(studio, { nodes: [sound('海', sea.url, 0), sound('风', wind.url, 500)] });

  await select('海');
  await button(studio, '截取').click();
  const end = page.getByRole('slider', { name: '拖动调整截取终点' });
  const [x, y] = await placeOn(end);
  await drag(studio, [x, y], [x - 60, y]);
  const shown = page.getByRole('region', { name: '音频截取' }).getByRole('status');
  const dragged = await shown.innerText();
  const playhead = nodeOnCanvas(studio, '海').locator('time').first();
  const atStart = await playhead.innerText();
  await button(studio, '前进 5 秒').first().click();
  // The panel catches up with a press in its own time. Each step therefore waits until the text
  // differs from the last one read; reading at once could return the old value and spoil the
  // comparison below.
  await expect.poll(() => playhead.innerText()).not.toBe(atStart);
  await page.keyboard.press('o');
  await expect.poll(() => shown.innerText()).not.toBe(dragged);
  const whole = await shown.innerText();
  await end.press('ArrowLeft');
  await expect.poll(() => shown.innerText()).not.toBe(whole);
  const range = await shown.innerText();
  // These are texts, compared character by character. All three ranges begin at the same start, so
  // the end time decides: the dragged end is the earliest, and one press of the arrow key takes a
  // little off the longest.
  expect([dragged < range, range < whole]).toEqual([true, true]);
  await screenshot(studio, 'trim');
  await button(studio, '生成片段').click();
  // Built from the range that the panel showed just before the click, so the new node must name
  // that very range. "a - b" on the panel becomes "截取 a–b" in the node.
  const trimmed = `截取 ${range.replace(' - ', '–')}`;
  await expect.poll(() => results('海', '风'), patience).toEqual([trimmed]);

  await select('海');
  await button(studio, '变速').click();
  await page.getByLabel('自定义速度').fill('2');
  await page.keyboard.press('Enter');
  await screenshot(studio, 'speed');
  await button(studio, '生成 2×').click();
  await expect.poll(() => results('海', '风'), patience).toEqual(['变速 2×', trimmed]);

  await select('海');
  await button(studio, '拼接').click();
  const dialog = page.getByRole('dialog', { name: '拼接音频' });
  await dialog.getByText('已选 1 / 20').waitFor();
  // Hands back the menu row without clicking it, because the two sources differ: the upload row
  // goes to chooseFiles, the canvas row is simply clicked.
  const add = async (source: string) => {
    await dialog.getByRole('button', { name: '添加音频' }).click();
    return page.getByRole('menuitem', { name: source });
  };
  await chooseFiles(await add('本地上传'), wind.path);
  await dialog.getByText('已选 2 / 20').waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  // The dialog was closed with two sounds in it. Reaching 3 after one more is added shows that the
  // list outlives closing: 海 itself, the uploaded file, and 风 from the canvas.
  await button(studio, '拼接').click();
  await (await add('从当前画布选')).click();
  await screenshot(studio, 'picker');
  const picker = page.getByRole('dialog', { name: '从当前画布选择音频' });
  // The exact match keeps other buttons out whose names merely contain 风.
  await picker.getByRole('button', { name: '风', exact: true }).click();
  await picker.getByRole('button', { name: '添加' }).click();
  await dialog.getByText('已选 3 / 20').waitFor();
  await dialog.getByRole('button', { name: '上移：风', exact: true }).click();
  await screenshot(studio, 'concat');
  await dialog.getByRole('button', { name: '开始拼接' }).click();
  await expect.poll(() => results('海', '风'), patience).toContain('拼接 3 段');
  await dialog.waitFor({ state: 'detached' });
});

test('the project tells how much of it was made here, and local edits count on neither side', async () => {
  await button(studio, '查看项目信息与原创度').click();
  const info = page.getByRole('dialog', { name: '项目信息' });
  const share = info.getByRole('region', { name: '原创度' });
  await share.getByText('累计 2 件素材').waitFor();
  // The three are the cut, re-timed and joined sounds of the test before. They have a row of their
  // own and do not raise the total of 2, which is 海 and 风.
  await info.getByRole('listitem').filter({ hasText: '本地编辑派生' }).getByText('3').waitFor();
  await screenshot(studio, 'originality');
  await info.getByRole('button', { name: '复制项目 ID' }).click();
  const consent = page.getByRole('dialog', { name: '授权发送项目信息' });
  await consent.getByRole('button', { name: '取消' }).click();
  // Refusing consent closes only that dialog. The project information stays open beneath it until
  // Escape is pressed.
  await consent.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await info.waitFor({ state: 'detached' });
  // Deleting a source separates the two counts: the canvas falls to 1, while the running total
  // remains 2.
  await select('风');
  await page.keyboard.press('Delete');
  await button(studio, '查看项目信息与原创度').click();
  await share.getByText('当前画布 1 件 · 累计 2 件').waitFor();
  await page.keyboard.press('Escape');
});

test('the look that is set in one place is that of the console', async () => {
  await openProjectWith(studio, { nodes: [] });
  await button(studio, '高级').click();
  await button(studio, '滤镜与视图').click();
  await button(studio, '宝丽来').click();
  await button(studio, '视图').click();
  await button(studio, '侧面视图').click();
  await screenshot(studio, 'params');
  await button(studio, '应用设置').click();
  // Both entries are read in one go and in a fixed order, filter first. For the second, a longer
  // text, it is enough that it contains the chosen view.
  const stored = () =>
    page.evaluate(() =>
      ['orvex_film_filter', 'orvex_prefix_suffix_settings'].map(key => localStorage.getItem(key)),
    );
  await expect.poll(stored).toEqual(['宝丽来', expect.stringContaining('侧面视图')]);
  await screenshot(studio, 'applied');
});

import { beforeAll, expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import {
  button,
  drag,
  logIn,
  newProject,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const bar = page.getByRole('region', { name: '中控台' });
const prompt = bar.locator('[contenteditable="true"]');
const task = bar.getByTitle('选择功能');
const thumb = (name: string) => bar.getByRole('button', { name: `图片 · ${name}` });

beforeAll(() => logIn(studio));

async function write(text: string) {
  await prompt.click();
  await page.keyboard.insertText(text);
  // The price comes with the key that the login has provided.
  await bar.getByText(/^¥\d/).waitFor();
}

async function finishedResult() {
  const result = async () => (await readDocument(studio)).nodes.find(({ data }) => data.apiModel)?.data;
  await expect.poll(async () => (await result())?.status, patience).toBe('success');
  return result();
}

async function centreOf(name: string): Promise<[number, number]> {
  await thumb(name).hover();
  const box = await thumb(name).boundingBox();
  if (!box) throw new Error(`no thumbnail of ${name}`);
  return [box.x + box.width / 2, box.y + box.height / 2];
}

test('a sentence and Enter make a picture', async () => {
  await newProject(studio, '雨夜');
  await button(studio, '生成').click();
  await page.getByText('文生图需要输入提示词').waitFor();

  await write('雨夜的霓虹街道');
  await page.keyboard.press('Enter');
  await finishedResult();
  const picture = page.locator('.react-flow__node img').first();
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
    .toBeGreaterThan(0);
  expect(await sandboxTasks(studio)).toMatchObject([{ body: { prompt: '雨夜的霓虹街道' } }]);
  expect(await prompt.textContent()).toBe('雨夜的霓虹街道');
});

test('selected pictures go with the run in the order of the strip, and a double click pays once', async () => {
  const names = ['山', '海', '城'];
  const pictures = await Promise.all(names.map(name => newPicture(studio, name)));
  const nodes = names.map((name, at) =>
    node(name, { name, image: pictures[at]?.url }, { at: [at * 360, 0] }),
  );
  await openProjectWith(studio, { nodes });
  const paidBefore = (await sandboxTasks(studio)).length;

  await nodeOnCanvas(studio, '山').click();
  for (const name of ['海', '城']) await nodeOnCanvas(studio, name).click({ modifiers: ['Control'] });
  await expect.poll(() => task.textContent()).toMatch(/^图生图3\//);
  await thumb('海').hover();
  await bar
    .getByRole('listitem')
    .filter({ has: page.getByLabel('图片 · 海') })
    .getByLabel('移出选中区')
    .click();
  await thumb('海').waitFor({ state: 'detached' });

  // A click beside the nodes sets the references aside, and one on the pool brings them back.
  await page.locator('.react-flow__pane').click({ position: { x: 300, y: 30 } });
  await expect.poll(() => task.textContent()).toBe('文生图');
  await button(studio, '全部加入选中区').click();
  await drag(studio, await centreOf('城'), await centreOf('山'));
  await expect.poll(() => thumb('城').textContent()).toBe('1');

  // The focus is on a thumbnail, so this key is not the canvas's.
  await page.keyboard.press('Backspace');

  await write('把两张图合成一张');
  await button(studio, '生成').dblclick();
  expect(await finishedResult()).toMatchObject({ taskType: 'IMG2IMG', refNodeIds: ['城', '山'] });
  expect(await sandboxTasks(studio)).toHaveLength(paidBefore + 1);
});

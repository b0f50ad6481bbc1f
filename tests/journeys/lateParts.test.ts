import { expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { button, logIn, nodeOnCanvas, openProjectWith, readDocument } from './steps';
import { openStudio } from './studio';

test('what cannot be loaded fails in its own place, and comes once the network is back', async () => {
  const studio = await openStudio();
  const { page, context } = studio;
  const missing = /(TextEditor|SettingsModal|desktopCloudMedia)-.*\.js/;
  await context.route(missing, route => route.abort());
  await logIn(studio);
  await openProjectWith(studio, { nodes: [node('text', { mode: 'TEXT', prompt: '第一句' })] });

  const text = nodeOnCanvas(studio, 'text');
  await text.getByText('第一句').dblclick();
  await text.getByRole('alert').getByText('请检查网络后重试').waitFor();
  expect(await text.getByText('第一句').isVisible()).toBe(true);
  await button(studio, '系统设置').click();
  const dialog = page.getByRole('dialog', { name: '无法打开' });
  await dialog.waitFor();
  await dialog.getByRole('button', { name: '关闭' }).click();

  await context.unroute(missing);
  await text.getByRole('button', { name: '重试' }).click();
  await text.getByRole('textbox', { name: '文字' }).fill('第二句');
  await expect
    .poll(async () => (await readDocument(studio)).nodes[0]?.data)
    .toMatchObject({ prompt: '第二句' });
  await page.keyboard.press('Escape');
  await button(studio, '系统设置').click();
  await page.getByRole('button', { name: '重试' }).click();
  await page.getByRole('dialog', { name: '无法打开' }).waitFor({ state: 'hidden' });
  await page.getByRole('dialog').waitFor();
});

import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { chooseAssetTab, cutPanel, openCut } from './cutSteps';
import { addText } from './steps';
import { newDevice, openWindow } from './studio';

const device = await newDevice();

test('the window keeps its databases over a restart, knows files by their path, and asks before it closes', async () => {
  let { page, host } = await openWindow(device);
  expect(page.url()).toMatch(/^http:\/\/tavrel\.localhost\//);
  await page.evaluate(() => localStorage.setItem('journey', 'kept'));

  const file = join(device.folder, '图 1.txt');
  await writeFile(file, 'x');
  // Playwright would hand over the file's bytes instead.
  const session = await page.context().newCDPSession(page);
  const expression = "picked = Object.assign(document.createElement('input'), { type: 'file' })";
  const { result } = await session.send('Runtime.evaluate', { expression });
  await session.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [file] });
  const path = await page.evaluate('DesktopBridge.getPathForFile(picked.files[0])');
  expect(path).toBe(file);

  const answers = await page.evaluate(async () => [
    await DesktopBridge?.maximizeWindow?.(),
    await DesktopBridge?.isWindowMaximized?.(),
    await DesktopBridge?.maximizeWindow?.(),
    await DesktopBridge?.openInAppBrowser?.('file:///etc/passwd'),
  ]);
  expect(answers).toEqual([
    { success: true, isMaximized: true },
    { success: true, isMaximized: true },
    { success: true, isMaximized: false },
    { success: false, error: 'Unsupported URL protocol' },
  ]);

  // An open project is saved first, and so is its cut, in the middle of a word.
  await page.getByRole('button', { name: '创建第一个项目' }).click();
  await page.keyboard.press('Enter');
  await page.locator('.react-flow__pane').waitFor();
  await addText({ page }, '最后一笔');
  await page.getByTitle('关闭').click();
  await page.getByRole('button', { name: '取消' }).click();
  const editor = await openCut({ page });
  await editor.evaluate(() => TavrelCut?.editor.save.stop());
  await chooseAssetTab(editor, '字幕');
  await editor.getByRole('button', { name: '开始使用' }).click();
  await cutPanel(editor, '属性面板').locator('textarea').fill('最后一句');
  await page.getByTitle('关闭').click();
  // The page goes away while it is pressed.
  await page
    .getByRole('button', { name: '保存并关闭' })
    .click()
    .catch(() => {});
  await host.ended;

  ({ page } = await openWindow(device));
  expect(await page.evaluate(() => localStorage.getItem('journey'))).toBe('kept');
  await page.getByRole('listitem', { name: '未命名项目' }).click();
  await page.getByText('最后一笔').waitFor();
  await cutPanel(await openCut({ page }), '时间线面板')
    .getByText('最后一句')
    .waitFor();
});

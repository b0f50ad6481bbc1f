import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { newPicture } from './mediaFiles';
import { button, goHome, openProject, openProjectWith, patience, projectItem } from './steps';
import { newBrowserProfile, openStudio } from './studio';

test('only files that nothing names go to the trash, and they come back; a new root loses no project', async () => {
  const studio = await openStudio();
  const { page } = studio;
  const shows = (text: string | RegExp) => page.getByText(text).first().waitFor();
  // The button that asked has the same name, and is busy until it is answered.
  const confirm = (name: string) =>
    page.getByRole('button', { name, exact: true }).and(page.locator(':not([aria-busy="true"])')).click();
  async function openStoragePage() {
    await button(studio, '设置').click();
    await button(studio, '存储路径').click();
  }

  await openStoragePage();
  await expect.poll(() => page.getByLabel('存储路径').inputValue(), patience).not.toBe('');
  const root = await page.getByLabel('存储路径').inputValue();
  await page.keyboard.press('Escape');
  const { path: picture } = await newPicture(studio, 'a.png');
  const files = ['shared', 'own', 'stray'].map(name => join(root, 'images', `1735200000000-${name}.png`));
  const [shared = '', own = ''] = files;
  const cover = join(root, 'images', '1735200000000-cover.png');
  for (const folder of ['images', 'videos']) await mkdir(join(root, folder), { recursive: true });
  for (const file of [...files, cover]) await copyFile(picture, file).then(() => utimes(file, 1e9, 1e9));
  await writeFile(join(root, 'videos', 'holiday.mp4'), 'mine');
  const there = () => files.map(file => existsSync(file));
  const pictures = (...paths: string[]) =>
    paths.map((path, place) => node(`n${place}`, { mode: 'IMAGE', image: toAssetUrl(path) }));
  await openProjectWith(studio, { name: '留下', nodes: pictures(shared) });
  await openProjectWith(studio, { name: '删掉', nodes: pictures(shared, own) });
  await goHome(studio);

  await projectItem(studio, '删掉').hover();
  await projectItem(studio, '删掉').getByRole('button', { name: '删除' }).click();
  for (const name of ['回收站 1', '彻底删除', '确认删除']) await button(studio, name).click();
  await page.keyboard.press('Escape');
  await expect.poll(there, patience).toEqual([true, false, true]);

  // Named by this browser's own stores only.
  await page.evaluate(url => localStorage.setItem('orvex_avatar_library', url), toAssetUrl(cover));
  await openStoragePage();
  await button(studio, '扫描可释放空间').click();
  await shows('已整个跳过');
  // A batch is named after its second.
  const batches = await readdir(join(root, '.trash'));
  await expect
    .poll(() => batches.includes(new Date().toISOString().slice(0, 19).replaceAll(':', '-')), patience)
    .toBe(false);
  await button(studio, '移入回收站').click();
  await confirm('移入回收站');
  await shows('已移入回收站：1 个文件');
  expect(there()).toEqual([true, false, false]);
  await button(studio, '全部恢复').click();
  await shows('已恢复 2 个文件');
  expect([...there(), existsSync(join(root, 'videos', 'holiday.mp4'))]).toEqual([true, true, true, true]);

  const other = { ...studio, page: await (await newBrowserProfile()).newPage() };
  await other.page.goto(await studio.host.address());
  for (const name of ['设置', '存储路径', '扫描可释放空间']) await button(other, name).click();
  await other.page.getByText('没有需要释放的素材').waitFor();
  await other.page.close();

  await button(studio, '清理').click();
  await shows(/^已清理应用缓存，释放 [^；]+$/);
  await page.getByLabel('存储路径').fill(' ');
  await button(studio, '应用路径').click();
  await shows('存储路径不能为空');
  await mkdir(`${root}-new`);
  await page.getByLabel('存储路径').fill(`${root}-new`);
  await button(studio, '应用路径').click();
  await shows('存储路径已应用');
  await studio.restart();
  await openProject(studio, '留下');
  await expect
    .poll(
      () =>
        page
          .locator('.react-flow__node img')
          .first()
          .evaluate((image: HTMLImageElement) => image.naturalWidth),
      patience,
    )
    .toBeGreaterThan(0);
});

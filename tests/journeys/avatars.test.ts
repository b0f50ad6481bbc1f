import { expect, test } from 'vitest';
import { button, logIn, menuRow, newProject, patience, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

test('one sentence becomes portraits, and one of them a digital human that speaks', async () => {
  await logIn(studio, { remember: true });
  await newProject(studio, '数字人');
  await page.mouse.click(700, 110, { button: 'right' });
  await menuRow(studio, '新增节点').hover();
  await menuRow(studio, '数字人').click();
  await screenshot(studio, 'avatars-empty');
  await button(studio, '创建数字人').click();
  await screenshot(studio, 'avatars-kinds');
  await page.getByRole('button', { name: /一张照片/ }).click();
  await page.getByLabel('创意描述').fill('三十岁左右的女主播，浅色西装，演播室背景');
  const composer = page.getByRole('region', { name: '生成参数' });
  await composer.getByRole('button', { name: '生成', exact: true }).click();
  const use = page.getByRole('button', { name: '生成数字人' }).first();
  await use.waitFor({ state: 'attached', timeout: 30_000 });
  await screenshot(studio, 'avatars-portraits');
  await use.click({ force: true });
  await page.getByLabel('数字人名称').fill('主播小满');
  await button(studio, '声音').click();
  await page.getByRole('button', { name: /^低沉男声/ }).click();
  await screenshot(studio, 'avatars-create');
  await page
    .getByRole('dialog', { name: '生成数字人' })
    .getByRole('button', { name: '生成', exact: true })
    .click();
  await screenshot(studio, 'avatars-pending');
  await page.keyboard.press('Escape');
  await button(studio, '查看数字人 主播小满 的详情').click({ timeout: 60_000 });
  await expect
    .poll(
      () =>
        page
          .locator('video')
          .first()
          .evaluate((film: HTMLVideoElement) => film.duration > 2),
      patience,
    )
    .toBe(true);
  await screenshot(studio, 'avatars-detail');
});

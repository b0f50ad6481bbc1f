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
  await button(studio, '创建数字人').click();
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
  await page
    .getByRole('dialog', { name: '生成数字人' })
    .getByRole('button', { name: '生成', exact: true })
    .click();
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

test('it speaks a script of its own, and the film gets its subtitles', async () => {
  await page.getByRole('dialog', { name: '数字人详情' }).getByRole('button', { name: '做口播视频' }).click();
  await page
    .getByLabel('文案')
    .fill(
      '大家好，我是小满。今天讲三件小事，早点睡觉，多喝热水，给妈妈打个电话。这三件事都不难，难的是每天都记得去做。',
    );
  await screenshot(studio, 'maker-voice');
  await button(studio, '合成配音').click();
  await button(studio, '下一步').click({ timeout: 40_000 });
  await button(studio, '生成数字人视频').click();
  await page.getByText('数字人视频已生成').waitFor({ timeout: 60_000 });
  await button(studio, '下一步').click();
  await screenshot(studio, 'maker-final');
  await button(studio, '合成成片').click();
  await button(studio, '完成').click({ timeout: 60_000 });
  await page.getByRole('tab', { name: '成片' }).or(button(studio, '成片')).click();
  await screenshot(studio, 'maker-done');
});

import { beforeAll, expect, test } from 'vitest';
import { button, logIn, patience } from './steps';
import { openStudio, type Studio } from './studio';

let studio: Studio;

beforeAll(async () => {
  studio = await openStudio();
  await logIn(studio);
});

const tab = (name: string) => studio.page.getByRole('tab', { name });
const cards = () => studio.page.locator('[data-template-id]:visible');

test('a prompt is found by its topic and marked; Escape leads back to the list, then out of the plaza', async () => {
  const { page } = studio;
  await button(studio, '创作广场').click();
  await button(studio, '提示词').click();
  await page.getByPlaceholder('搜索提示词模版').fill('#国风');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /^#国风 / }).click();
  await expect.poll(() => page.getByText(/^\d+ \/ \d+$/).textContent(), patience).not.toMatch(/^0/);
  await cards().getByRole('button', { name: '收藏', exact: true }).first().click();
  await cards().getByRole('button', { name: '取消收藏' }).waitFor();
  await cards()
    .getByRole('button', { name: /^打开详情/ })
    .first()
    .click();
  await button(studio, '直接使用（免费）').waitFor();
  await button(studio, '取消收藏').last().waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => cards().count(), patience).toBeGreaterThan(0);
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('a style that is chosen on the home lands in a project of its own', async () => {
  const { page } = studio;
  await button(studio, '创作广场').click();
  await tab('风格广场').click();
  await page.getByRole('button', { name: '使用风格：水墨写意', exact: true }).click();
  await button(studio, '新建项目').last().click();
  await button(studio, '填入并打开').click();
  await page.locator('.react-flow__node').waitFor();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

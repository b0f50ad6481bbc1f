/*
 * Drives the settings dialog through logins, logouts and restarts, and checks what is kept. Each
 * test opens a studio and goes through one long session, in which later steps rely on what earlier
 * ones stored. The first follows the API key from the account's own to one typed by hand; the
 * second follows a theme, a hidden model and a project through a restart and a database reset.
 */
import { practiceKey } from '@sandbox/site/state';
import { expect, test } from 'vitest';
import { addText, button, goHome, logIn, newProject, openProject, setFault } from './steps';
import { openStudio } from './studio';

test('a login brings its key; a typed key is proven first, and outlives the next login', async () => {
  const studio = await openStudio();
  const { page } = studio;
  await studio.context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const shows = (text: string) => page.getByText(text).first().waitFor();
  async function logOut() {
    await page.getByTitle('用户信息').click();
    await page.getByRole('menuitem', { name: '退出登录' }).click();
    await button(studio, '登录').waitFor();
  }

  // Must be set before the login. It refuses one request, so the first login ends without a key
  // and the second, after the logout, gets one.
  await setFault(studio, { path: '/v1/models', kind: 'refuse', times: 1 });
  await logIn(studio);
  await button(studio, '立即配置').click();
  await shows('尚未配置');
  await page.keyboard.press('Escape');
  await logOut();
  await logIn(studio);
  await button(studio, '设置').click();
  await shows('当前使用：账户令牌「初始令牌」');

  await page.getByText('手动输入', { exact: true }).click();
  await page.getByLabel('API Key').fill('sk-unknown');
  await button(studio, '保存 Key').click();
  await shows('无法保存');
  // The accepted key is pasted and not filled in, so the paste path is tried too; this needs the
  // clipboard permissions granted above.
  await page.evaluate(key => navigator.clipboard.writeText(key), practiceKey);
  await page.getByLabel('API Key').click();
  await page.keyboard.press('Control+v');
  await button(studio, '保存 Key').click();
  await shows('已保存并验证通过');

  await button(studio, '火山方舟').click();
  await page.getByText('海外（BytePlus）', { exact: true }).click();
  await page.getByLabel('API Key').fill(practiceKey);
  await button(studio, '测试').click();
  await shows('已检测到 Seedance 能力');
  await button(studio, '主题').click();
  await button(studio, '新建自定义主题').click();
  await page.getByRole('dialog').getByRole('button', { name: '深色', exact: true }).click();
  await button(studio, '完成').click();
  await button(studio, '官方 API').click();
  await page.keyboard.press('Escape');

  await logOut();
  await studio.restart();
  await logIn(studio);
  await button(studio, '设置').click();
  // Just the beginning and the last four characters are shown, and the key must not stand readable
  // in localStorage either.
  await shows('当前使用：手动 sk-…tice');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(practiceKey);
});

test('a custom theme and a hidden model outlive a restart; a reset keeps what it promises', async () => {
  const studio = await openStudio();
  const { page } = studio;
  // A locator is looked up anew at each use, so it still fits after the restart has replaced the
  // page.
  const firstModel = page.getByRole('dialog').getByRole('checkbox').first();
  await logIn(studio);
  await button(studio, '设置').click();
  await button(studio, '主题').click();
  await button(studio, '新建自定义主题').click();
  await page.getByRole('dialog').getByRole('button', { name: '浅色', exact: true }).click();
  await button(studio, '完成').click();
  await button(studio, '模型显示').click();
  await firstModel.press('Space');

  await studio.restart();
  await button(studio, '设置').click();
  await button(studio, '主题').click();
  await page.getByRole('button', { name: /来源：浅色/, pressed: true }).waitFor();
  await button(studio, '模型显示').click();
  expect(await firstModel.isChecked()).toBe(false);
  await button(studio, '全部显示').click();
  await expect.poll(() => firstModel.isChecked()).toBe(true);

  await button(studio, '账户与权益 ↗').click();
  await page.getByText('系统设置').waitFor({ state: 'hidden' });
  await page.getByRole('dialog').getByText('账户与权益').first().waitFor();
  await page.keyboard.press('Escape');

  await newProject(studio, '留下');
  await addText(studio, '还在');
  await goHome(studio);
  await page.evaluate(() => localStorage.setItem('orvex_use_fallback', 'true'));
  await page.reload();
  await button(studio, '设置').click();
  await button(studio, '存储路径').click();
  await button(studio, '重置数据库').click();
  // The reset loads the page again. Waiting for that starts together with the click, since a load
  // that came first would be missed.
  await Promise.all([page.waitForEvent('load'), button(studio, '重置').click()]);
  await page.getByTitle('用户信息').click();
  // The balance shows that the login is still there after the reset; the theme and the project are
  // checked next.
  await page.getByText('¥100.00').waitFor();
  await page.getByRole('menuitem', { name: '设置' }).click();
  await button(studio, '主题').click();
  await page.getByRole('button', { name: /来源：浅色/, pressed: true }).waitFor();
  await page.keyboard.press('Escape');
  await openProject(studio, '留下');
  await page.getByText('还在').first().waitFor();
});

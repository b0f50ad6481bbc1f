import { announce, notify } from '@sandbox/site/notices';
import type { SiteUser } from '@sandbox/site/state';
import { beforeAll, expect, test } from 'vitest';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  newProject,
  patience,
  screenshot,
  setFault,
  switchTheme,
} from './steps';
import { openStudio, type Studio } from './studio';

let studio: Studio;
let user: SiteUser;
let other: SiteUser;
const see = (text: string | RegExp) => studio.page.getByText(text).last().waitFor();

beforeAll(async () => {
  studio = await openStudio();
  await studio.context.grantPermissions(['clipboard-read', 'clipboard-write']);
  [user, other] = studio.sandbox.site.users as [SiteUser, SiteUser];
  await logIn(studio);
});
const clipboard = () => studio.page.evaluate(() => navigator.clipboard.readText());

test('an announcement pops up once, and nothing in it can run', async () => {
  const { page, sandbox } = studio;
  const hostile = '<img src=x onerror="document.title=1"><script>document.title=1</script>';
  const content = `**新模型** [[copy:NEW-1]] [[link:https://a.example|说明]] [坏链接](javascript:alert(1))\n\n${hostile}\n\n\`\`\`\n代码\n\`\`\``;
  announce(sandbox.site, { type: 'update', is_popup: true, title: '上新', content });
  await studio.restart();
  const article = page.getByTestId('amk-article');
  await article.getByTitle('点击复制').click();
  await expect.poll(clipboard).toBe('NEW-1');
  expect(await article.locator('a').allTextContents()).toEqual(['说明']);
  expect(await article.locator('script, img').count()).toBe(0);
  await screenshot(studio, 'notices-popup');
  await page.keyboard.press('Escape');

  const entry = page.getByTitle('查看公告');
  await expect.poll(() => entry.textContent()).toBe('公告1');
  await entry.click();
  await see('1 条未读');
  await screenshot(studio, 'notices-drawer');
  await page.getByRole('button', { name: /欢迎来到练习环境/ }).click();
  await see('不产生费用');
  await page.keyboard.press('Escape');
  await button(studio, '活动').click();
  await see('暂无公告');
  await page.keyboard.press('Escape');
  expect(await entry.textContent()).toBe('公告');
});

test('notifications come in pages, are read, and a failed load can be repeated', async () => {
  const { page, sandbox } = studio;
  for (let at = 1; at <= 23; at++) {
    notify(sandbox.site, { userId: user.id, type: 'rebate', title: `消息 ${at}`, body: '<b>不是标记</b>' });
  }
  const bell = page.getByTitle('消息通知');
  await setFault(studio, { path: '/api/mkt/my/notifications', kind: 'refuse', times: 20 });
  await bell.click();
  await button(studio, '重试').waitFor();
  await clearFaults(studio);
  await button(studio, '重试').click();
  await page.getByText('消息 23').click();
  await expect.poll(() => bell.textContent()).toBe('消息22');
  await see('<b>不是标记</b>');
  await screenshot(studio, 'notices-bell');
  await button(studio, '加载更多').click();
  await see(/^消息 1$/);
  await button(studio, '全部已读').click();
  await expect.poll(() => bell.textContent()).toBe('消息');
  await page.keyboard.press('Escape');
});

test("a project's id is copied after consent, asked for once; its media only after the agreement", async () => {
  const { page, sandbox } = studio;
  await switchTheme(studio, 'light');
  await newProject(studio, '一');
  await button(studio, '复制项目 ID').click();
  await see('尚未绑定ParloTormaly账号');
  await page.getByLabel('不再提示').check();
  await screenshot(studio, 'notices-share');
  await button(studio, '同意并复制').click();
  await see('项目 ID 已复制');
  expect(sandbox.site.consents).toContain(`${user.id} share ${await clipboard()}`);

  await button(studio, '素材授权').click();
  expect(await button(studio, '同意授权').isDisabled()).toBe(true);
  await screenshot(studio, 'notices-assets');
  await button(studio, '取消').click();
  await setFault(studio, { path: '/api/tavrel/assets_agreement', kind: 'status', status: 500 });
  await button(studio, '素材授权').click();
  await button(studio, '《全素材授权协议》').click();
  await see('协议正文加载失败');
  await clearFaults(studio);
  await button(studio, '重试').click();
  await button(studio, '同意并勾选').click();
  await button(studio, '同意授权').click();
  await see('已授权');

  await goHome(studio);
  await newProject(studio, '二');
  await button(studio, '素材授权').waitFor();
  await button(studio, '复制项目 ID').click();
  await expect.poll(() => sandbox.site.consents.filter(line => line.includes('share')).length).toBe(2);
  await button(studio, '消息通知').click();
  await see('消息 23');
  await screenshot(studio, 'notices-rail');
  await page.keyboard.press('Escape');
  await goHome(studio);
});

test('a phone that another account holds is freed and bound; then the account itself is closed', async () => {
  const { page, sandbox } = studio;
  const { phone } = other;
  const openMenuRow = async (name: string) => {
    await page.getByTitle('用户信息').click();
    await menuRow(studio, name).click();
  };
  async function bind() {
    sandbox.site.smsCodes = [];
    await page.getByLabel('手机号', { exact: true }).fill(phone);
    await button(studio, '获取验证码').click();
    await expect.poll(() => sandbox.site.smsCodes.length, patience).toBe(1);
    await see('验证码已发送');
    await page.getByLabel('验证码', { exact: true }).fill(sandbox.site.smsCodes[0]?.code ?? '');
    await button(studio, '绑定').click();
  }
  async function deactivate() {
    await button(studio, '注销此账号').click();
    await button(studio, '确认注销').click();
  }
  await openMenuRow('退出登录');
  user.phone = '';
  sandbox.site.isPhoneRequired = true;
  await logIn(studio);

  await bind();
  await button(studio, '查看那个账号').waitFor();
  await screenshot(studio, 'notices-conflict');
  await button(studio, '查看那个账号').click();
  await page.getByLabel('账号', { exact: true }).fill(other.username);
  await page.getByLabel('密码', { exact: true }).fill(other.password);
  await button(studio, '验证').click();
  await see('手机 139****9000');
  await deactivate();
  await see('账号已注销，绑定已释放');
  await bind();
  await expect.poll(() => user.phone).toBe(phone);

  await openMenuRow('账号安全');
  await button(studio, '当前账号概览 →').click();
  await button(studio, '查询其他账号 →').waitFor();
  await screenshot(studio, 'notices-overview');
  await button(studio, '查询其他账号 →').click();
  await page.getByRole('tab', { name: '微信扫码' }).click();
  await page.getByRole('img', { name: '验证二维码' }).waitFor();
  await fetch(`${sandbox.address}/_sandbox/scan?status=expired`, { method: 'POST' });
  await see('二维码已过期');
  await button(studio, '← 返回绑定').click();
  await button(studio, '当前账号概览 →').click();
  await deactivate();
  await button(studio, '登录').waitFor();
  expect([user.status, other.status]).toEqual([2, 2]);
});

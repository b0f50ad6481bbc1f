/*
 * Follows the referral programme from both sides: the practice account hands out posters, links
 * and codes, and others register through them and top up. Pages show what each of them sees, while
 * `site` gives direct access to the sandbox's users, tokens and notices. Login happens once, and
 * the figures add up over the file, so the order of the tests matters: the first expects an
 * account that has earned nothing yet.
 */
import { notify } from '@sandbox/site/notices';
import { create } from 'qrcode';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { button, logIn, menuRow, patience, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page, context, sandbox } = studio;
const { site, address } = sandbox;
const [agent] = site.users;
if (!agent) throw new Error('The practice account is missing.');

const region = (name: string) => page.getByRole('region', { name, exact: true });
const tab = (name: string) => page.getByRole('tab', { name });
const row = (text: string | RegExp) => page.getByRole('row').filter({ hasText: text, visible: true });
const said = (text: string) => page.getByText(text, { exact: true }).first().waitFor();

async function openHub(section: string) {
  await page.getByTitle('用户信息').click();
  await menuRow(studio, '账户与权益').click();
  await button(studio, section).click();
}
const closeHub = () => page.keyboard.press('Escape');

/** Somebody follows a link in a browser of their own. */
async function register(username: string, link: string): Promise<number> {
  const theirs = await context.newPage();
  await theirs.goto(link);
  await theirs.getByLabel('用户名').fill(username);
  await theirs.keyboard.press('Enter');
  await theirs.getByText('注册成功').waitFor();
  await theirs.close();
  // The id is looked up by name in the sandbox; 0 stands for a registration that left no user.
  return site.users.find(user => user.username === username)?.id ?? 0;
}

async function topUp(user: number, amount: number) {
  // Putting the token straight into the site lets this user pay without logging in. The request
  // places the order, and the second call has the sandbox deal with its orders.
  site.systemTokens[`token-${user}`] = user;
  const headers = { 'new-api-user': String(user), authorization: `Bearer token-${user}` };
  await fetch(`${address}/api/user/lakala/pay`, {
    method: 'POST',
    headers,
    body: JSON.stringify({ amount }),
  });
  await fetch(`${address}/_sandbox/orders`, { method: 'POST' });
}

/** Whether the poster on the screen holds the QR code of this text, where its template leaves room. */
async function posterShows(text: string): Promise<boolean> {
  const poster = page.getByRole('img', { name: '邀请海报' });
  await expect.poll(() => poster.isVisible(), patience).toBe(true);
  // The poster is a canvas, so its pixels come as a data URL; everything up to the comma is the
  // prefix and has to go before decoding.
  const url = await poster.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());
  const { data, info } = await sharp(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64'))
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // The positions below are fixed pixels of the template and hold only at this size.
  expect([info.width, info.height]).toEqual([750, 1000]);
  const { modules } = create(text, {});
  // The code fills a square of 169 pixels whose corner is at 291, 600, with a margin of one module
  // on each side. For 25 modules that is 169 / 27, about 6.26 pixels each, and the centre of the
  // first one lies 1.5 modules in, at 300, 609.
  const size = 169 / (modules.size + 2);
  return Array.from({ length: modules.size ** 2 }, (_, at) => {
    const [line, column] = [Math.floor(at / modules.size), at % modules.size];
    const x = Math.floor(291 + (column + 1.5) * size);
    const y = Math.floor(600 + (line + 1.5) * size);
    // Each module is judged by the one pixel at its centre: darker than 128 must coincide with a
    // set module. A single mismatch makes the whole poster fail.
    return (data[(y * info.width + x) * info.channels] ?? 0) < 128 === Boolean(modules.get(line, column));
  }).every(Boolean);
}

beforeAll(() => logIn(studio));

test('who registers by a poster and tops up shows in the figures, the log and the split', async () => {
  await openHub('邀请返佣');
  await region('已到账').getByText('¥0.00').waitFor();
  await button(studio, '邀请海报').click();
  const link = `${address}/register?aff=${agent.aff_code}`;
  expect(await posterShows(link)).toBe(true);
  await screenshot(studio, 'referral-poster');
  await closeHub();

  const invited = await register('小李', link);
  await topUp(invited, 100);
  // The link is built before the new user registers, so the last user in the list is still 小李, who
  // thereby becomes the inviter.
  await topUp(await register('小王', `${address}/register?aff=${site.users.at(-1)?.aff_code}`), 50);

  // Going to another section and back makes the hub show the figures anew.
  await button(studio, '每日签到').click();
  await button(studio, '邀请返佣').click();
  // A tenth of what he paid, and six of a hundred of what his own invitee did.
  await region('已到账').getByText('¥13.00').waitFor();
  // Two people have registered, but only the one invited directly counts here.
  await region('有效邀请').getByText('1 人').waitFor();
  await screenshot(studio, 'referral-overview');

  // 9 is cut down to 6, the most that can be kept from the second level.
  await page.getByLabel('我关联收益').fill('9');
  expect(await page.getByLabel('我关联收益').inputValue()).toBe('6');
  await page.getByLabel('我关联收益').fill('2.5');
  await button(studio, '保存全局分配').click();
  await said('分配已保存,对之后的充值即时生效');

  await tab('我的下级用户').click();
  // The two shares add up to ten percent: what the agent gives up from 6 to 2.5 goes to the
  // invitee.
  await row('小李').getByText('TA 下级充值 → 我拿 2.5% · TA 拿 7.5%').waitFor();
  await button(studio, '展开或收起 小李 的下级用户').click();
  await row('小王').getByText('二级 · 关联').waitFor();
  await row('小李').getByText('添加备注').click();
  await page.getByPlaceholder('输入备注,回车保存').fill('群里来的');
  await page.keyboard.press('Enter');
  await row('群里来的').getByText('明细').click();
  await row('小李 充值 ¥100.00').getByText('¥10.00').waitFor();
  await screenshot(studio, 'referral-invitees');

  await tab('返佣明细').click();
  // Still 6 percent of 50. At the new 2.5 percent it would be 1.25, so this shows that a changed
  // split leaves earlier top-ups alone.
  await row('小王(小李 的下级) 充值 ¥50.00').getByText('¥3.00').waitFor();
  await screenshot(studio, 'referral-log');
  await closeHub();
});

test('a promoter’s link and secret code tell who brought whom', async () => {
  await openHub('推广员与暗号');
  await button(studio, '新建推广员').click();
  const name = page.getByLabel(/^推广员名称\(/);
  await name.fill('老章');
  await page.keyboard.press('Enter');
  await said('推广员已创建');
  await row('老章').getByText('改名').click();
  // The same locator serves both dialogs, since it is resolved anew at each use.
  await name.fill('老张');
  await page.keyboard.press('Enter');
  await row('老张').getByText('新链接').click();
  await page.getByLabel('备注(选填)').fill('贴吧');
  await page.keyboard.press('Enter');
  await said('链接已生成');
  const link = await page.getByRole('dialog', { name: '新链接 — 老张' }).locator('code').innerText();
  await button(studio, '邀请二维码').click();
  expect(await posterShows(link)).toBe(true);
  // Escape closes only the poster; the link's dialog beneath it is still open and is closed by its
  // own button.
  await closeHub();
  await button(studio, '完成').click();

  await row('老张').getByText('关联暗号').click();
  await button(studio, '新建暗号').click();
  await page.getByLabel(/^新暗号内容/).fill('老张请你来');
  await button(studio, '申请并关联').click();
  await said('已申请并关联');

  await topUp(await register('小赵', link), 20);
  // The blanks around the name must not keep it from being found. The ¥2.00 below is a tenth of
  // the 20 just paid.
  await page.getByPlaceholder('推广员名称关键字,回车搜索').fill(' 老张 ');
  await page.keyboard.press('Enter');
  await row('老张').getByText('¥2.00').waitFor();
  await row('老张').getByText('明细 ▾').click();
  // A row that wraps the details contains this text as well; the last match in document order is
  // the link's own row.
  await row('贴吧').last().getByText('名单').click();
  await row('小赵').getByText('¥2.00').waitFor();
  await screenshot(studio, 'referral-promoter-invitees');
  await closeHub();
  await screenshot(studio, 'referral-promoters');

  await button(studio, '暗号').click();
  await said('30 天后失效');
  // Two characters, below the minimum of five, so the code is refused.
  await page.getByLabel('想要的暗号').fill('夜跑');
  await page.keyboard.press('Enter');
  await said('暗号长度需 5-10 个字符');
  await screenshot(studio, 'referral-codes');
  await closeHub();
});

test('a notification’s link opens its place; others lead nowhere', async () => {
  notify(site, { userId: agent.id, type: 'review', title: '去看看邀请', link: '/hub/invites' });
  notify(site, { userId: agent.id, type: 'review', title: '去别处', link: 'https://example.com/works/1' });
  await button(studio, '消息').click();
  const notice = (title: string) =>
    page.getByRole('dialog', { name: '消息通知' }).getByRole('button', { name: title });
  // The notice that leads nowhere comes first, because the other one opens the hub.
  await notice('去别处').click();
  await expect.poll(() => notice('去别处').getAttribute('aria-disabled'), patience).toBe('true');
  await notice('去看看邀请').click();
  await region('我的邀请链接').waitFor();
});

/*
 * Follows one account through top-ups, check-ins, codes, rebates, a run and the ledger, and
 * compares what the page shows with the state the sandbox holds. The tests share one page and one
 * account, so their order matters: each balance builds on the one before, and the ledger at the
 * end must explain the sum. Faults and expired sessions are set at the sandbox between the clicks.
 * The last test logs in with another account to see that nothing of the first remains.
 */
import { readFile } from 'node:fs/promises';
import { charge } from '@sandbox/site/billing';
import { node } from '@tests/builders/canvas';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { dateKeyOf } from '@/account/wallet/dates';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  openProjectWith,
  patience,
  sandboxTasks,
  screenshot,
  setFault,
  switchTheme,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page, sandbox } = studio;
const { site } = sandbox;
/**
 * This is the sandbox's own object, not a copy: changes to it reach the account, and its quota is
 * always the current one.
 */
const [user] = site.users;
if (!user) throw new Error('The practice account is missing.');

const dialog = (name: string) => page.getByRole('dialog', { name, exact: true });
/**
 * Several elements may hold the same text, and waiting on more than one match would throw, so the
 * first is taken.
 */
const see = (text: string | RegExp) => page.getByText(text).first().waitFor();
const atSite = (action: string) => fetch(`${sandbox.address}/_sandbox/${action}`, { method: 'POST' });
/**
 * Half a million units of quota make one yuan: 1,250,000 gives 2.50.
 */
const yuan = () => (user.quota / 500_000).toFixed(2);
const orders = () => Object.values(site.orders);

async function choose(row: string) {
  await page.getByTitle('用户信息').click();
  await menuRow(studio, row).click();
}

async function close(name: string) {
  await dialog(name).getByRole('button', { name: '关闭' }).click();
  await dialog(name).waitFor({ state: 'detached' });
}

async function enterCode(code: string) {
  await page.getByLabel('搜索暗号领取奖励').fill(code);
  await page.keyboard.press('Enter');
}

beforeAll(async () => {
  // Two days of a streak, and a check-in of an earlier month: half a million each.
  for (const daysAgo of [70, 2, 1]) {
    // Going back by days carries over month ends. The check-ins of the last two days make today's
    // the third in a row, while the one 70 days back is too old to count towards the streak.
    const day = new Date();
    day.setDate(day.getDate() - daysAgo);
    site.checkins.push(`${user.id} ${dateKeyOf(day)}`);
    user.quota += 500_000;
  }
  // All of this is in place before the login, so the page's first load already finds it.
  for (let count = 0; count < 4; count++) await atSite('rebates');
  await logIn(studio, { remember: true });
});

// Runs after a failed test too, so that a fault left standing doesn't spoil the next one.
afterEach(() => clearFaults(studio));

test('one click is one order, which fails, expires or is paid; the balance follows, also after the session ran out', async () => {
  await choose('账户与权益');
  await button(studio, '充值 →').click();
  async function order() {
    const before = orders().length;
    // The three clicks happen in one go inside the page, with no time for it to redraw or disable
    // the button between them. Separate clicks from the test would give it that time.
    await button(studio, '立即支付').evaluate((pay: HTMLElement) => [pay.click(), pay.click(), pay.click()]);
    await page.getByLabel('支付二维码').waitFor();
    expect(orders()).toHaveLength(before + 1);
  }
  await order();
  await atSite('orders?outcome=failed');
  await see('支付未成功，请重新下单');
  await screenshot(studio, 'topup-failed');

  await order();
  // Moves the order 400 seconds into the past, in the whole seconds that the site counts in,
  // instead of waiting for the code to expire.
  Object.assign(orders().at(-1) ?? {}, { create_time: Math.floor(Date.now() / 1000) - 400 });
  await see('二维码已过期');

  // The session ends before the next order is placed, so that order has to get through all the
  // same.
  await atSite('expire?what=sessions');
  await order();
  await screenshot(studio, 'topup-code');
  await atSite('orders');
  // They show for three seconds.
  await Promise.all([see('充值成功'), dialog('充值').getByText('¥ 113.00').waitFor()]);
  await dialog('充值').waitFor({ state: 'detached' });
  await page.getByRole('region', { name: '账户余额' }).getByText('¥113.00').waitFor();
  await close('账户与权益');
});

test('a check-in counts once, with its streak, also after the token ran out', async () => {
  await choose('每日签到');
  await see('再连续签到 1 天可额外获得 ¥1');
  await atSite('expire?what=tokens');
  await button(studio, '签到领额度').dblclick();
  await see('今日获得 ¥2，连续 3 天 · 额外 +¥1');
  expect(await button(studio, '明天再来').isDisabled()).toBe(true);
  // The ¥2 already include the extra ¥1, so 113.00 becomes 115.00. Had the double click counted
  // twice, the balance would be higher.
  expect(yuan()).toBe('115.00');
  await screenshot(studio, 'checkin');
  await close('每日签到');
});

test('a redeem code, a reward and an inviter come once each', async () => {
  await enterCode('LIANXI-2026-0001');
  await see('兑换成功，到账 ¥2.50');
  await page.getByTitle('用户信息').click();
  await menuRow(studio, '余额').getByText('¥117.50').waitFor();
  await screenshot(studio, 'menu');
  await page.keyboard.press('Escape');
  await enterCode('LIANXI-2026-0001');
  await see('该兑换码已被使用');

  await enterCode('一起拍电影');
  await see('暗号有效 · 已绑定上级 练习推广员');
  await enterCode('芝麻开门吧');
  await page.getByAltText('练习海报').waitFor();
  await screenshot(studio, 'rewards');
  // The wait starts before the click, or a quick download could be over before anyone listens for
  // it.
  const download = page.waitForEvent('download');
  await button(studio, '保存图片').click();
  expect((await download).suggestedFilename()).toMatch(/^暗号海报-\d+\.png$/);
  // Read as latin1, each byte becomes one character. A PNG file starts with a byte that isn't
  // text, which the dot stands for, followed by the three letters.
  expect(await readFile(await (await download).path(), 'latin1')).toMatch(/^.PNG/);
  await button(studio, '确定').click();
  await enterCode('芝麻开门吧');
  await see('该奖励已被领取');
  await close('领取奖励');
});

test('rebates are claimed one by one or all at once, and a refused one can be tried again', async () => {
  await page.getByTitle('有待领取返佣').waitFor();
  await choose('领取返佣');
  const bubble = page.getByRole('button', { name: '领取「雨夜霓虹街景」' });
  await setFault(studio, {
    kind: 'status',
    status: 400,
    path: '/api/mkt/my/rebates/',
    body: { success: false, error: '稍后再试', message: '稍后再试' },
  });
  await bubble.click();
  await see('稍后再试');
  await screenshot(studio, 'rebates');
  await clearFaults(studio);
  // A double click on a rebate that was just refused must claim it once: 250,000 units, or ¥0.50.
  await bubble.dblclick();
  await see('已领取 250,000 额度（¥0.50）');
  await button(studio, '一键全收').click();
  await see('本轮已收完');
  // The balance was 117.50 after the redeem code, so 2.92 has come in since, of which 0.50 is from
  // the single claim.
  expect(yuan()).toBe('120.42');
  await close('领取返佣');
  await page.getByTitle('有待领取返佣').waitFor({ state: 'detached' });
});

test('a run lowers the balance in the rail', async () => {
  await openProjectWith(studio, { nodes: [node('note')] });
  const before = yuan();
  await button(studio, '余额').click();
  await see(before);
  await page.keyboard.press('Escape');
  // A double click on an empty part of the canvas opens the menu of nodes.
  await page.mouse.dblclick(800, 160);
  await menuRow(studio, '图片节点').click();
  await page.getByRole('region', { name: '节点工作台' }).getByRole('textbox').fill('一只猫');
  // The run's last word about money: it would load anew what the next test sees fail.
  const isTold = page.evaluate(
    () =>
      new Promise<void>(resolve =>
        addEventListener('orvex_balance_changed', () => resolve(), { once: true }),
      ),
  );
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(1);
  // First the sandbox must have charged the run, then the page must have been told. Only then is
  // the new figure looked for in the rail.
  await expect.poll(yuan, patience).not.toBe(before);
  await isTold;
  await button(studio, '余额').click();
  await see(yuan());
  await screenshot(studio, 'rail');
  await goHome(studio);
});

test('the ledger adds up to the balance over several pages, behind unpaid orders and after a failed source', async () => {
  const key = site.apiKeys.find(({ userId }) => userId === user.id)?.key ?? '';
  for (let run = 0; run < 45; run++) {
    // The amounts go from 0.02 to 0.10 and start again, so neighbouring entries differ. With 45
    // runs over ten names, model-3 gets five of them, at 3, 13, 23, 33 and 43, which the search in
    // the next test counts.
    charge(site, key, 0.02 * ((run % 5) + 1), `model-${run % 10}`);
    const unpaid = { userId: user.id, amount: 10, money: 10, order_status: 'PAY_FAILED' };
    site.orders[`unpaid-${run}`] = {
      ...unpaid,
      status: 'failed',
      create_time: Math.floor(Date.now() / 1000),
    };
  }
  await switchTheme(studio, 'light');
  await setFault(studio, { kind: 'status', status: 500, path: '/api/log/self' });
  await choose('账户与权益');
  await see('消费记录加载失败');
  await button(studio, '重试获取今日消费').waitFor();
  await screenshot(studio, 'hub-failed');
  await clearFaults(studio);
  await button(studio, '重试获取今日消费').click();
  await button(studio, '重试').first().click();
  await see('生成消费');
  await page.getByRole('region', { name: '账户余额' }).getByText(`¥${yuan()}`).waitFor();
  await screenshot(studio, 'hub');

  await button(studio, '查看全部 →').click();
  const foot = dialog('账户与权益').locator('footer');
  // Each poll scrolls the foot into view, which makes the list load its next page, until the foot
  // says that nothing is left.
  await expect
    .poll(() => foot.scrollIntoViewIfNeeded().then(() => foot.innerText()), patience)
    .toBe('没有更多了');
  const figures = page.getByRole('list', { name: '额度流水' }).getByRole('button');
  // Drops all but digits and the minus sign, so a title with "-1,000" becomes -1000. These are
  // whole units of quota, so the sum can be compared exactly, without rounding.
  const amounts = await figures.evaluateAll((all: HTMLElement[]) =>
    all.map(({ title }) => Number(title.replace(/[^\d-]/g, ''))),
  );
  // Comes before the sum, as reducing an empty list without a start value throws.
  expect(amounts.length).toBeGreaterThan(50);
  expect(amounts.reduce((sum, amount) => sum + amount)).toBe(user.quota);
  await screenshot(studio, 'ledger');
});

test('the records can be searched, and the profile shows the day of the registration', async () => {
  // The account dialog is still open from the test before, and the counts below include the orders
  // and charges made there.
  const open = (name: string) => page.getByRole('tab', { name }).click();
  await open('充值记录');
  await see('共 50 条');
  await screenshot(studio, 'topups');
  // The spaces around the search text must not keep it from finding the order.
  await page.getByLabel('按订单号搜索').fill(' LIANXI ');
  await page.keyboard.press('Enter');
  await see('共 1 条');
  // As the button beside a doubtful charge does.
  await page.evaluate(detail => dispatchEvent(new CustomEvent('orvex_open_account_hub', { detail })), {
    section: 'wallet',
    tab: 'log',
  });
  await page.getByLabel('模型名').fill('del-3');
  await page.keyboard.press('Enter');
  await see('共 5 条');
  await screenshot(studio, 'log');
  await open('用量统计');
  await see('Others');
  await screenshot(studio, 'usage');
  await button(studio, '每日签到').click();
  await screenshot(studio, 'hub-checkin');
  // The site counts in seconds, and month 2 is March. Noon keeps the date the same when it is read
  // in a time zone a few hours away.
  user.created_time = new Date(2024, 2, 5, 12).getTime() / 1000;
  await button(studio, '个人资料').click();
  await see('2024/3/5');
  await screenshot(studio, 'profile');
  await close('账户与权益');
});

test('a code whose answer is lost shows in the balance all the same', async () => {
  // The site books the code and then answers with 504, so the page has to find out for itself that
  // it went through.
  await setFault(studio, { kind: 'status-after-accept', status: 504, path: '/api/user/topup', times: 1 });
  await enterCode('LIANXI-2026-0002');
  await see('兑换成功，到账 ¥20.00');
  await page.getByTitle('用户信息').click();
  await menuRow(studio, '余额').getByText(`¥${yuan()}`).waitFor();
  await page.keyboard.press('Escape');
  // A menu that is still closing when the clock is replaced would close again once it is reopened.
  await page.getByRole('menu').waitFor({ state: 'detached' });
});

test("on a new day whose status can't be had, yesterday's check-in doesn't block today's", async () => {
  await setFault(studio, { kind: 'status', status: 500, path: '/api/user/checkin' });
  // Moves the page's date on by 24 hours, while the sandbox stays on today. The status request
  // fails, so the page has only yesterday's answer to go by.
  await page.clock.setFixedTime(Date.now() + 86_400_000);
  await choose('每日签到');
  await see('签到状态刷新失败');
  expect(await button(studio, '签到领额度').isEnabled()).toBe(true);
  await page.clock.setSystemTime(Date.now());
  await close('每日签到');
});

test('the next account sees nothing of the last, even while its own figures fail to load', async () => {
  await choose('退出登录');
  await page.getByTitle('账户充值').waitFor();
  for (const path of ['/api/user/checkin', '/api/mkt/my/rebates'])
    await setFault(studio, { kind: 'status', status: 500, path });
  // Puts the other account first before the login. The variable user still refers to the old one,
  // so yuan() would give the wrong balance from here on.
  site.users.reverse();
  await logIn(studio);
  await choose('账户与权益');
  const figure = (name: string) => page.getByRole('region', { name }).locator('strong').innerText();
  await see('签到记录加载失败');
  await expect.poll(() => figure('账户余额'), patience).toBe('¥100.00');
  // A figure that couldn't be loaded shows as a dash, not as zero and not as the last account's
  // value.
  expect([await figure('今日签到额度'), await figure('待领返佣')]).toEqual(['—', '—']);
  await button(studio, '每日签到').click();
  await see('签到状态加载失败');
  await clearFaults(studio);
  await button(studio, '重试').click();
  await button(studio, '签到领额度').waitFor();
});

/** Two people trade a work, and a third buys it: he in the studio, she and the third in the browser edition. */

import { connect, node } from '@tests/builders/canvas';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { moneyOf, openWebUser, practice } from './marketSteps';
import { newPicture } from './mediaFiles';
import {
  button,
  goHome,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProjectWith,
  patience,
  pressRun,
  sandboxRequests,
  sandboxTasks,
  screenshot,
  setFault,
} from './steps';
import { openSandbox, openStudio } from './studio';

const sandbox = await openSandbox();
const [seller] = sandbox.site.users;
const he = await openStudio(sandbox);
await logIn(he);
const she = await openWebUser(sandbox, 'beiyong');

type User = { page: Page };

async function openHub(user: User, section: string) {
  await user.page.getByTitle('用户信息').click();
  await user.page.getByRole('menuitem', { name: '账户与权益' }).click();
  const hub = user.page.getByRole('dialog', { name: '账户与权益' });
  await hub.getByRole('button', { name: section, exact: true }).click();
  return hub;
}

/** Whatever happened, each fen is in one place. */
async function checkMoney(expected: Partial<Awaited<ReturnType<typeof moneyOf>>>) {
  const money = await moneyOf(sandbox);
  expect(money).toMatchObject(expected);
  const { paid, escrow, refunded, sellers, authors, platform } = money;
  expect(escrow + refunded + sellers + authors + platform).toBe(paid);
}

const dialog = ({ page }: User, name: string) => page.getByRole('dialog', { name });

async function closeDialogs({ page }: User) {
  const dialogs = page.getByRole('dialog');
  for (let open = await dialogs.count(); open > 0; open = await dialogs.count()) {
    await dialogs.last().getByRole('button', { name: '关闭' }).first().click();
    await expect.poll(() => dialogs.count(), patience).toBeLessThan(open);
  }
}

const before = { kind: 'refuse', method: 'POST', times: 1 } as const;
const after = { kind: 'drop-after-accept', method: 'POST', times: 1 } as const;

const recipe = {
  apiModel: 'parlo-image-2-o2',
  taskType: 'IMG2IMG',
  aspectRatio: '16:9',
  prompt: '雨夜的霓虹街道',
} as const;

test('an approved work is put up for auction, and its auction opens once though the answer is lost', async () => {
  const [sketch, picture] = await Promise.all([newPicture(he, '草图'), newPicture(he, '雨夜霓虹')]);
  const made = { ...recipe, image: picture.url, status: 'success' } as const;
  await openProjectWith(he, {
    nodes: [node('sketch', { image: sketch.url }, { at: [-500, 0] }), node('made', made)],
    connections: [connect('sketch', 'made')],
  });
  await nodeOnCanvas(he, 'made').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(he, '上传到广场（出售）').click();
  const publishing = dialog(he, '上传到广场（出售）');
  await publishing.getByLabel('标题').fill('雨夜霓虹');
  await publishing.getByLabel('分类').click();
  await he.page.getByPlaceholder('搜索分类…').fill('自');
  await he.page.keyboard.press('Enter');
  await publishing.getByText('场景 / 自然').waitFor();
  await publishing.getByLabel('作者寄语').fill('照草图画的');
  await publishing.getByLabel('项目介绍').fill('介绍 #夜景');
  await button(he, '提交审核').click();
  await he.page.getByText('已提交，等待审核').waitFor();
  await button(he, '完成').click();
  await goHome(he);

  const hub = await openHub(he, '我的作品');
  await hub.getByRole('button', { name: '交易作品' }).click();
  await hub.getByText('审核中').last().waitFor();
  await practice(sandbox, 'reviews');
  await hub.getByRole('tab', { name: '已通过' }).click();
  const publish = hub.getByRole('button', { name: '发布并开竞价' });
  await publish.waitFor();

  await setFault(he, { path: '/api/mkt/templates/', ...before });
  await publish.click();
  await hub.getByText('网络连接中断，请检查网络后重试').waitFor();
  await setFault(he, { path: '/api/mkt/templates/', ...after });
  await publish.click();
  await hub.getByText('竞价中', { exact: true }).last().waitFor();
  await closeDialogs(he);
});

/** A work in the plaza, by the words of its card. */
async function openCard({ page }: User, tab: string, card: RegExp) {
  await page.getByRole('button', { name: '创作广场' }).first().click();
  const plaza = page.getByRole('dialog', { name: '创作广场' });
  await plaza.getByRole('tab', { name: tab }).click();
  await plaza.getByRole('button', { name: card }).first().click();
  return plaza;
}

test('a bid is paid once, whatever happens to its requests', async () => {
  await newProject(she, '她的画布');
  const plaza = await openCard(she, '竞价大厅', /打开详情.*练习账号/);
  await plaza.getByRole('button', { name: '出价（需先付款托管）' }).click();
  // Its question "撤回出价？" is a dialog too, and takes a moment to leave.
  const bidding = she.page.getByRole('dialog', { name: '出价', exact: true });
  await bidding.getByLabel('出价金额').fill('12.34');
  const bid = bidding.getByRole('button', { name: '付款并出价 ¥12.34' });

  await setFault(she, { path: '/api/mkt/auctions/', ...before });
  await bid.click();
  await bidding.getByText('服务没有响应').waitFor();
  await checkMoney({ paid: 0 });
  await setFault(she, { path: '/api/mkt/auctions/', ...after });
  await bid.click();
  // The answer is lost, the bid is not.
  await bidding.getByRole('button', { name: '继续支付' }).click();
  const code = dialog(she, '扫码支付');
  await code.getByText('¥12.34').waitFor();
  await code.getByRole('button', { name: '取消并返回' }).click();
  // She had scanned it all the same.
  await practice(sandbox, 'pay');
  await bidding.getByText('托管中', { exact: true }).waitFor();
  await checkMoney({ paid: 1234, escrow: 1234 });

  await bidding.getByLabel('加价到').fill('20');
  await bidding.getByRole('button', { name: '支付差额 ¥7.66' }).click();
  await code.getByText('¥7.66').waitFor();
  // Too late: what is paid now goes back.
  await practice(sandbox, 'expire?what=payments');
  await practice(sandbox, 'pay');
  await code.waitFor({ state: 'detached' });
  await checkMoney({ paid: 2000, escrow: 1234, refunded: 766 });

  const withdraw = async () => {
    await bidding.getByRole('button', { name: '撤回出价' }).click();
    await dialog(she, '撤回出价？').getByRole('button', { name: '撤回出价' }).click();
  };
  await setFault(she, { path: '/api/mkt/bids/', ...before });
  await withdraw();
  await bidding.getByText('服务没有响应').waitFor();
  await bidding.getByText('托管中', { exact: true }).waitFor();
  await checkMoney({ paid: 2000, escrow: 1234, refunded: 766 });
  await setFault(she, { path: '/api/mkt/bids/', ...after });
  await withdraw();
  await bidding.getByText('已撤回 · 已退款').waitFor();
  await checkMoney({ paid: 2000, escrow: 0, refunded: 2000 });

  await bidding.getByLabel('出价金额').fill('10.01');
  await bidding.getByRole('button', { name: '付款并出价 ¥10.01' }).click();
  await code.getByText('¥10.01').waitFor();
  await practice(sandbox, 'pay');
  await bidding.getByText('托管中', { exact: true }).waitFor();
  await bidding.getByRole('button', { name: '关闭' }).click();
  await checkMoney({ paid: 3001, escrow: 1001, refunded: 2000 });
});

test('an auction ends before both at once, and its bidder gets the work', async () => {
  const auction = dialog(she, '创作广场').getByRole('region', { name: '竞价' });
  await auction.getByText('托管中', { exact: true }).waitFor();
  await he.page.setViewportSize({ width: 1200, height: 700 });
  const hub = await openHub(he, '我的交易');
  await hub.getByText('竞价中不可下架').waitFor();
  await practice(sandbox, 'expire?what=auctions&seconds=8');
  await hub.getByRole('button', { name: '去择一成交' }).waitFor();
  await auction.getByText('本场已停止收标，进入卖家择一阶段。').waitFor();

  await hub.getByRole('button', { name: '去择一成交' }).click();
  const choice = dialog(he, '择一成交');
  const offer = choice.getByRole('listitem', { name: /第 1 笔出价 ¥10.01 · 备用账号/ });
  await screenshot(he, 'trade-award');
  await offer.press('Enter');
  const question = dialog(he, '选定这笔出价成交？');
  await question.getByText('「备用账号」').waitFor();
  await question.locator(':focus').waitFor();
  await question.getByRole('button', { name: '取消' }).click();
  await checkMoney({ escrow: 1001 });

  const award = async () => {
    await offer.getByRole('button', { name: '选定成交' }).click();
    await question.getByRole('button', { name: '以 ¥10.01 成交' }).click();
  };
  await setFault(he, { path: '/api/mkt/auctions/', ...before });
  await award();
  await choice.getByText('网络连接中断，请检查网络后重试').waitFor();
  await checkMoney({ escrow: 1001 });
  await setFault(he, { path: '/api/mkt/auctions/', ...after });
  await award();
  await choice.getByText('已经成交').waitFor();
  await checkMoney({ escrow: 0, sellers: 801, platform: 200 });
  await closeDialogs(he);

  const plaza = dialog(she, '创作广场');
  await plaza.getByText('已拥有').waitFor();
  await plaza.getByText('雨夜的霓虹街道').waitFor();
  await screenshot(she, 'trade-detail-owned');
  await plaza.getByRole('button', { name: '使用 · 填入画布' }).click();
  await dialog(she, '填入画布').getByRole('button', { name: '填入并打开' }).click();
  await she.page.locator('.react-flow__node').nth(1).waitFor();
  // The work is selected, so the console gives way to its card, and that runs it.
  await she.page.getByRole('region', { name: '节点工作台' }).waitFor();
  const isSame = { path: expect.stringContaining('image-to-image'), body: { prompt: recipe.prompt } };
  await pressRun(she);
  await expect.poll(() => sandboxTasks(she), patience).toMatchObject([isSame]);
  expect(JSON.stringify(await sandboxTasks(she))).toContain(recipe.aspectRatio);
  const shares = () => sandboxRequests(she, '/api/rebate/attributions');
  await expect.poll(async () => (await shares()).length, patience).toBe(1);
});

test('the buyer sells it on, and each share is right to the fen', async () => {
  await closeDialogs(she);
  await goHome(she);
  const hub = await openHub(she, '我的交易');
  await hub.getByRole('button', { name: '我出价的' }).click();
  await hub.getByRole('button', { name: '去定价转卖' }).click();
  await hub.getByRole('button', { name: '定价挂售' }).click();
  await hub.getByLabel('转卖价（元）').fill('11.02');
  await hub.getByText('定价不能超过').waitFor();
  await screenshot(she, 'trade-resale-cap');
  await hub.getByLabel('转卖价（元）').fill('11.01');
  await setFault(she, { path: '/api/mkt/templates/', ...before });
  await hub.getByRole('button', { name: '提交复审' }).click();
  await hub.getByText('服务没有响应').waitFor();
  await setFault(she, { path: '/api/mkt/templates/', ...after });
  await hub.getByRole('button', { name: '提交复审' }).click();
  await hub.getByText('拟定价 ¥11.01').waitFor();
  await practice(sandbox, 'prices');

  await fetch(`${sandbox.address}/register?`, {
    method: 'POST',
    body: new URLSearchParams({ username: 'third' }),
  });
  const third = await openWebUser(sandbox, 'third');
  await third.page.setViewportSize({ width: 1920, height: 1080 });
  const plaza = await openCard(third, '一口价', /打开详情.*练习账号/);
  const buy = async () => {
    await plaza.getByRole('button', { name: '立即购买' }).click();
    await dialog(third, '购买这个作品？').getByRole('button', { name: '去付款' }).click();
  };
  await setFault(third, { path: '/api/mkt/templates/', ...before });
  await buy();
  await plaza.getByText('服务没有响应').waitFor();
  await setFault(third, { path: '/api/mkt/templates/', ...after });
  await buy();
  await plaza.getByText('订单已提交，还没有收到付款').waitFor();
  await screenshot(third, 'trade-buy-unpaid');
  // Closed in the middle of it, and opened again.
  await third.page.reload();
  await openCard(third, '一口价', /打开详情.*练习账号/);
  await plaza.getByRole('button', { name: '继续支付' }).click();
  await dialog(third, '扫码支付').getByText('¥11.01').waitFor();
  await practice(sandbox, 'pay');
  await plaza.getByText('已拥有').waitFor();
  // 11.01: the platform keeps 2.20, the author gets 0.55.
  await checkMoney({ escrow: 0, sellers: 801 + 826, platform: 200 + 220, authors: 55 });
});

test('the wallet tells what a withdrawal was made of', async () => {
  let hub = await openHub(he, '我的收益');
  await hub.getByText('原创分成').last().waitFor();
  await hub.getByText('¥8.56').first().waitFor();
  await screenshot(he, 'trade-earnings');
  await practice(sandbox, 'expire?what=freeze');
  await practice(sandbox, `withdraw?user=${seller?.id}`);
  await closeDialogs(he);
  hub = await openHub(he, '我的收益');
  await hub.getByRole('button', { name: '提现记录' }).click();
  await hub.getByRole('button', { name: /展开\/收起这笔提现的构成明细：¥8.56/ }).click();
  await hub.getByText(/雨夜霓虹 · .* · 原创分成/).waitFor();
  await hub.getByText(/雨夜霓虹 · .* · 销售收益/).waitFor();
  await hub.getByRole('region', { name: '冻结中' }).getByText('¥0.00').waitFor();
  await screenshot(he, 'trade-withdrawal');
});

test('a purchase outlives the studio, which is killed while its buyer pays', async () => {
  await closeDialogs(he);
  const { paid } = await moneyOf(sandbox);
  const plaza = await openCard(he, '一口价', /打开详情.*小满/);
  await plaza.getByRole('button', { name: '立即购买' }).click();
  await dialog(he, '购买这个作品？').getByRole('button', { name: '去付款' }).click();
  await dialog(he, '扫码支付').getByText('¥12.70').waitFor();
  await he.host.stop('SIGKILL');
  await practice(sandbox, 'pay');
  await he.restart();
  const hub = await openHub(he, '收藏与已购');
  await hub.getByRole('button', { name: '已购作品' }).click();
  await hub.getByText('已购买').waitFor();
  await checkMoney({ paid: paid + 1270, escrow: 0 });
});

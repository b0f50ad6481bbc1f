/*
 * Runs a whole sandbox server and checks inviting from end to end: registering by a link, topping
 * up, splitting rebates, claiming codes and fetching the poster. The helpers speak HTTP, but also
 * reach into the server's live state to plant tokens and read ids. All tests share one server and
 * run in order, and the code test needs promoter 1 from the test before it.
 */
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { startSandbox } from '../server';

const sandbox = await startSandbox();
const { address, site } = sandbox;
afterAll(() => sandbox.stop());
const [agent] = site.users;

async function ask(user: number, method: string, path: string, body?: object) {
  // Writing the token straight into the state spares a login; the authorization header then
  // carries the same token.
  site.systemTokens[`token-${user}`] = user;
  const headers = { 'new-api-user': String(user), authorization: `Bearer token-${user}` };
  const answer = await fetch(`${address}/api/user${path}`, {
    method,
    headers,
    body: body && JSON.stringify(body),
  });
  return answer.json();
}

async function register(username: string, link: string): Promise<number> {
  const body = new URLSearchParams({ username });
  await fetch(`${address}/register?${link}`, { method: 'POST', body });
  // The page answers in HTML, so the new id is read from the state; 0 means that registering
  // failed.
  return site.users.find(user => user.username === username)?.id ?? 0;
}

/**
 * Both requests are needed, in this order, before the tests look at rebates.
 */
async function topUp(user: number, amount: number) {
  await ask(user, 'POST', '/lakala/pay', { amount });
  await fetch(`${address}/_sandbox/orders`, { method: 'POST' });
}

test('who registers by a link and tops up shows in every figure, and the split follows the agent', async () => {
  const { id: he = 0, aff_code } = agent ?? {};
  await ask(he, 'POST', '/promoter', { name: '老张' });
  const { data: link } = await ask(he, 'POST', '/promoter/1/links', { remark: '群里' });
  const invited = await register('小李', `aff=${aff_code}&t=${link.seq}`);
  // The last user is 小李, registered just above, so 小王 becomes an invitee of the agent's invitee.
  const theirs = await register('小王', `aff=${site.users.at(-1)?.aff_code}`);
  // The agent earns 0.1 of a direct invitee's top-up: 10 yuan bring 1 yuan, or 500,000 quota. With
  // one effective invite the tier covers one top-up, so the second rebate stays locked.
  await topUp(invited, 10);
  await topUp(invited, 10);
  expect((await ask(he, 'GET', '/invite_rebate/summary')).data).toMatchObject({
    is_agent: true,
    tier_invite_count: 1,
    // A second top-up waits for a higher tier.
    funds: { settled_quota: 500_000, locked_quota: 500_000, locked_count: 1 },
  });

  // 0.07 exceeds the most an agent may take, 0.06. With 0.02, the invitee keeps 0.1 - 0.02 = 0.08,
  // so 100 yuan split into 2 for the agent and 8 for 小李.
  expect((await ask(he, 'POST', '/invite_rebate/agent/global_ratio', { ratio: 0.07 })).success).toBe(false);
  await ask(he, 'POST', '/invite_rebate/agent/global_ratio', { ratio: 0.02 });
  await topUp(theirs, 100);
  const [newest] = (await ask(he, 'GET', '/invite_rebate/logs')).data.items;
  expect(newest).toMatchObject({ via_username: '小李', level: 2, rebate_quota: 1_000_000 });
  const [own] = (await ask(invited, 'GET', '/invite_rebate/logs')).data.items;
  expect(own).toMatchObject({ invitee_username: '小王', level: 1, rebate_quota: 4_000_000 });
  const { items } = (await ask(he, 'GET', '/invite_rebate/invitees')).data;
  expect(items).toMatchObject([
    { username: '小李', child_l1_ratio: 0.08, effective_marked: true },
    { username: '小王', level: 2, applied_ratio: 0.02 },
  ]);
  expect((await ask(he, 'GET', '/promoter/1/materials')).data.items).toMatchObject([
    { invited: 1, effective: 1 },
  ]);
  // The total is 1 although two rows come back, as the plain row is not counted. Revenue is still
  // 500,000: the locked rebate and the level 2 share from 小王 are both left out.
  expect((await ask(he, 'GET', '/promoter/list?p=1&page_size=10')).data).toMatchObject({
    total: 1,
    items: [
      { promoter_id: 0, invited: 0 },
      { name: '老张', invited: 1, revenue_quota: 500_000 },
    ],
  });
});

test('a secret code has one owner, and binds whoever searches for it', async () => {
  const [he = 0, she = 0] = site.users.map(({ id }) => id);
  const apply = (user: number, code: string) => ask(user, 'POST', '/secret_code/apply', { code });
  // Four characters are too few, while the five of the next code are accepted.
  expect((await apply(he, '四个字啊')).data.result).toBe('invalid');
  expect((await apply(he, '夜跑社团队')).data).toMatchObject({ result: 'ok', item: { status: 'active' } });
  expect((await apply(she, '夜跑社团队')).data.result).toBe('taken');
  expect((await ask(he, 'GET', '/promoter/unbound_codes')).data.items).toHaveLength(1);
  expect((await ask(he, 'POST', '/promoter/1/codes', { remark: '', code_id: 1 })).success).toBe(true);
  expect((await ask(she, 'POST', '/secret_code/search', { code: '夜跑社团队' })).data.result).toBe('bound');
  // The search bound her through code 1, so the invitees of that code now number one.
  expect((await ask(he, 'GET', '/promoter/invitees?material_type=code&material_id=1')).data.total).toBe(1);
});

test('the poster has the size that its frame counts on', async () => {
  const answer = await fetch(`${address}/api/invite_rebate/qr_background?index=0`);
  // The size is read from the image bytes themselves, so a failed answer fails the test as well.
  expect(await sharp(await answer.arrayBuffer()).metadata()).toMatchObject({ width: 750, height: 1000 });
});

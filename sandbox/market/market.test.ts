/*
 * Plays the marketplace from outside, over HTTP, against one sandbox that all tests share. Signed
 * requests act for a user, while the practice routes stand in for staff, paying customers and the
 * passing of time. State carries over from test to test: the first one checks absolute sums and so
 * needs a sandbox in which nobody has paid yet, and the later ones compare with what they find.
 * The main rule under test is that the places where money can lie add up to what was paid.
 */
import { createHash } from 'node:crypto';
import { seededRandom } from '@tests/builders/seededRandom';
import { afterAll, expect, test } from 'vitest';
import { makePicture } from '../media/picture';
import { startSandbox } from '../server';
import { signingHeaders } from '../signature';
import { addUser } from '../site/state';

const sandbox = await startSandbox();
const { address, site } = sandbox;
afterAll(() => sandbox.stop());
addUser(site, { display_name: '第三人' });
/**
 * Read after the user was added, so that the list includes that one. An id that is missing would
 * become 0, which is the number of the invented authors.
 */
const [he = 0, she = 0, third = 0] = site.users.map(({ id }) => id);

interface Answer {
  success: boolean;
  code?: string;
  // biome-ignore lint/suspicious/noExplicitAny: each route answers something else
  data: any;
}

/**
 * Sends a signed request as a user. A refusal doesn't throw: it comes back as an answer with a
 * code, so callers have to look at it.
 */
async function ask(user: number, method: string, route: string, given?: object): Promise<Answer> {
  // The sandbox runs in this process, so a token written into its state is valid for the request
  // that follows.
  site.systemTokens[`token-${user}`] = user;
  const url = new URL(route.startsWith('/api') ? route : `/api/mkt${route}`, address);
  const body = given ? JSON.stringify(given) : '';
  // The signature covers the path without its query, and the very string that is sent as the body.
  // With no body, an empty one is signed.
  const signed = { method, path: url.pathname, body: Buffer.from(body) };
  const headers = {
    ...signingHeaders(signed, 'key', Math.floor(Date.now() / 1000)),
    'new-api-user': String(user),
    authorization: `Bearer token-${user}`,
  };
  return (await fetch(url, { method, headers, body: given && body })).json();
}

const practice = async (route: string, method = 'POST') =>
  (await fetch(`${address}/_sandbox/${route}`, { method })).json();
const money = () => practice('money', 'GET');

/**
 * Feeds the picture, the title and the content hash, so each new number makes a different work.
 * Setting it back by one makes the next submission equal to the last.
 */
let submissions = 0;
/**
 * Uploads a picture and submits a work that shows it. The fields in "more" come last and replace
 * the defaults.
 */
async function submit(user: number, more: object = {}) {
  const image = `${address}/storage/open/${++submissions}.png`;
  const picture = await makePicture({ width: 900, height: 600, prompt: String(submissions), references: 0 });
  // The picture has to be stored before the submission names it as cover.
  await fetch(image, { method: 'PUT', body: new Uint8Array(picture) });
  const node = {
    id: 'n1',
    type: 'UNIVERSAL',
    position: { x: 0, y: 0 },
    data: { prompt: '秘密提示词', output: { image } },
  };
  return ask(user, 'POST', '/templates', {
    listing_kind: 'auction',
    mode: 'image',
    type_id: null,
    category_id: 101,
    title: `作品 ${submissions}`,
    author_note: '寄语',
    intro: '介绍 #夜景 #违规话题',
    content_hash: createHash('sha256').update(String(submissions)).digest('hex'),
    chain: { version: 1, rootNodeId: 'n1', mode: 'IMAGE', nodes: [node], connections: [], assets: [] },
    origins: [{ node_id: 'n1', kind: 'generated', generation_ref: 'n1' }],
    cover_url: image,
    model_group_name: '',
    params_summary: null,
    app_version: '1.0.0',
    ...more,
  });
}

/** An approved work in an open auction. */
async function putUp(user: number) {
  const { data: work } = await submit(user);
  // Without an id this approves all works that wait, also any that an earlier test left pending.
  await practice('reviews');
  const { data: auction } = await ask(user, 'POST', `/templates/${work.id}/publish`);
  return { work: work.id as string, auction: auction.id as string };
}

test('a work is bid on, awarded and resold; each share is right to the fen', async () => {
  const { work, auction } = await putUp(he);
  const detail = (await ask(she, 'GET', `/templates/${work}`)).data;
  expect(detail).toMatchObject({
    cover_w: 480,
    cover_h: 320,
    can_access_full: false,
    auction: { id: auction },
  });
  // The prompt sits in the chain that was submitted, so the whole answer is searched for it, not
  // just one field.
  expect(JSON.stringify(detail)).not.toContain('秘密提示词');
  expect(await ask(she, 'GET', `/templates/${work}/content`)).toMatchObject({ code: 'NOT_ENTITLED' });

  // A lost answer asks for the same code; an unpaid bid counts for nothing.
  const first = (await ask(she, 'POST', `/auctions/${auction}/bids`, { amount: 1001 })).data;
  // While a code is open, asking for the same amount gives back that payment and doesn't make a
  // second one.
  const again = (await ask(she, 'POST', `/auctions/${auction}/bids`, { amount: 1001 })).data;
  expect(again.payment.qr_code).toBe(first.payment.qr_code);
  expect((await ask(he, 'GET', `/auctions/${auction}`)).data).toMatchObject({ bid_count: 0 });
  await practice('pay');
  const raise = (await ask(she, 'POST', `/auctions/${auction}/bids`, { amount: 1501 })).data;
  // A raise asks only for the difference, 1501 - 1001 = 500. The bid stays at 1001 until that is
  // paid.
  expect(raise.bid).toMatchObject({ id: first.bid.id, amount: 1001, payment: { amount: 500 } });
  await practice('pay');
  await ask(third, 'POST', `/auctions/${auction}/bids`, { amount: 900 });
  await practice('pay');
  // 1001 + 500 + 900 = 2401, all of it held until the seller decides.
  expect(await money()).toMatchObject({ paid: 2401, escrow: 2401 });

  await practice('expire?what=auctions');
  // The platform takes 20% of 1501, rounded from 300.2 to 300, and the seller gets the rest, 1201.
  // A first sale has no author's share.
  expect(await ask(he, 'POST', `/auctions/${auction}/award`, { bid_id: first.bid.id })).toMatchObject({
    data: { settled: { amount: 1501, seller_net: 1201 } },
  });
  // The loser's 900 went back, and 900 + 1201 + 300 is the 2401 that was paid.
  expect(await money()).toMatchObject({ escrow: 0, refunded: 900, sellers: 1201, platform: 300 });
  expect((await ask(she, 'GET', `/templates/${work}/content`)).data.prompt_text).toBe('秘密提示词');
  const stranger = addUser(site).id;
  expect(await ask(stranger, 'GET', `/auctions/${auction}`)).toMatchObject({ code: 'NOT_FOUND' });

  // The cap is 110% of the 1501 paid, which is 1651.1, so 1652 is one fen too many and 1651 just
  // fits.
  expect(await ask(she, 'POST', `/templates/${work}/price`, { price: 1652 })).toMatchObject({
    code: 'PRICE_ABOVE_CAP',
  });
  await ask(she, 'POST', `/templates/${work}/price`, { price: 1651 });
  await practice('prices');
  // An order that doesn't exist reads as "failed", so this holds before anything was ordered.
  expect((await ask(third, 'GET', `/templates/${work}/order`)).data).toBe('failed');
  await ask(third, 'POST', `/templates/${work}/order`);
  expect((await ask(third, 'GET', `/templates/${work}/order`)).data).toBe('pending');
  await practice('pay');
  expect((await ask(third, 'GET', `/templates/${work}/order`)).data).toBe('paid');
  // Of 1651 the platform gets 330 and the author 83, rounded from 82.55. The reseller gets what is
  // left, 1238. The platform's 630 includes the 300 from the auction.
  expect(await money()).toMatchObject({ authors: 83, platform: 630, sellers: 1201 + 1238 });
  expect((await ask(third, 'GET', '/my/purchases')).data.items).toMatchObject([
    { template_id: work, amount: 1651 },
  ]);

  // Earnings are frozen for seven days, so this has to come before the withdrawal.
  await practice('expire?what=freeze');
  await practice(`withdraw?user=${he}`);
  const [withdrawal] = (await ask(he, 'GET', '/api/user/trade/withdrawals')).data.items;
  // The author's money comes from two earnings, the sale and the royalty on the resale, and one
  // withdrawal draws on both.
  expect(withdrawal).toMatchObject({ cash_deducted_fen: 1201 + 83, allocation_count: 2 });
});

test('the same work is submitted once; what breaks the form is refused, and a banned topic left out', async () => {
  const { data: work } = await submit(he);
  expect(work).toMatchObject({ review_status: 'pending', rejected_tag_names: ['违规话题'] });
  // The next submission counts up to the same number again, and so repeats the picture, title and
  // hash.
  submissions--;
  expect((await submit(he)).data).toMatchObject({ id: work.id, resubmitted: true });
  expect(await submit(he, { cover_url: 'asset://a' })).toMatchObject({ code: 'INVALID_PARAMS' });
});

// Runs random trades and keeps its own sum of what was paid, then compares it with the sandbox's
// books. The seed is fixed, so the draws repeat; one more or one fewer shifts all that follow.
test('after any trades, payments in time and too late, each fen is in one place', async () => {
  const random = seededRandom(7);
  // Gives undefined for an empty list, which the "pay" act relies on when no code is left.
  const pick = <Entry>(list: readonly Entry[]) => list[Math.floor(random() * list.length)] as Entry;
  const users = [he, she, third];
  // Earlier tests have left payments behind, so only the growth of "paid" is compared.
  const before = await money();
  let paid = 0;
  const sales = [];
  for (let count = 0; count < 4; count++) sales.push(await putUp(pick(users)));

  const codeOf = (url: string) => new URL(url).searchParams.get('pay') ?? '';
  /** The codes that nobody has paid yet, with their amounts. */
  const codes = new Map<string, number>();
  for (let step = 0; step < 150; step++) {
    const [{ work, auction }, user, amount] = [pick(sales), pick(users), 1 + Math.floor(random() * 5000)];
    const acts = {
      bid: async () => {
        const { data } = await ask(user, 'POST', `/auctions/${auction}/bids`, { amount });
        // A refused bid has no data and leaves no code. Codes that were replaced or ran out stay
        // in the map on purpose, so that some payments come too late.
        if (data) codes.set(codeOf(data.payment.qr_code), data.bid.payment.amount);
      },
      pay: async () => {
        const [id, fen] = pick([...codes]) ?? ['', 0];
        if (!id) return;
        await practice(`pay?id=${id}`);
        codes.delete(id);
        // Counts late payments too: their money is entered as paid and as refunded. The code was
        // removed first, because paying it again would move nothing.
        paid += fen;
      },
      withdraw: async () => {
        const { data } = await ask(user, 'GET', '/my/bids');
        if (data.items[0]) await ask(user, 'POST', `/bids/${data.items[0].id}/withdraw`);
      },
      resell: async () => {
        // May well be refused, as the user, work and price are drawn at random. The review then
        // passes whatever is waiting.
        await ask(user, 'POST', `/templates/${work}/price`, { price: amount });
        await practice('prices');
      },
      buy: async () => {
        const { data } = await ask(user, 'POST', `/templates/${work}/order`);
        const { price } = (await ask(user, 'GET', `/templates/${work}`)).data ?? {};
        if (data) codes.set(codeOf(data.payment.qr_code), price);
      },
    };
    // Names that stand twice are drawn twice as often: a bid, a payment or a purchase has two
    // chances in eight, the others one.
    await acts[pick(['bid', 'bid', 'pay', 'pay', 'withdraw', 'resell', 'buy', 'buy'] as const)]();
    if (step === 60) {
      await practice('expire?what=auctions');
      // The first sale is left without an award, so that its time to decide runs out at the end.
      for (const { auction } of sales.slice(1)) {
        // Who sold which work isn't remembered, so each user tries, and an answer without data is
        // passed over.
        for (const seller of users) {
          const { data } = await ask(seller, 'GET', `/auctions/${auction}/bids`);
          const bid = data?.items.find(({ status }: { status: string }) => status === 'escrowed');
          if (bid) await ask(seller, 'POST', `/auctions/${auction}/award`, { bid_id: bid.id });
        }
      }
    }
    if (step === 100) await practice('expire?what=payments');
  }
  // Ends the remaining decisions. Money still held for a bid must go back here, or the check for
  // an empty escrow fails.
  await practice('expire?what=decisions');

  const { paid: all, escrow, refunded, sellers, authors, platform } = await money();
  expect(all - before.paid).toBe(paid);
  expect(paid).toBeGreaterThan(0);
  expect(escrow + refunded + sellers + authors + platform).toBe(all);
  expect(escrow).toBe(0);
  // These totals reach back to the first test, as do the sums they are compared with. They match
  // because only these three users have sold anything; the invented authors' works were not
  // bought.
  const wallets = await Promise.all(
    users.map(async user => (await ask(user, 'GET', '/my/earnings')).data.summary.accrued_total),
  );
  expect(wallets.reduce((sum, fen) => sum + fen, 0)).toBe(sellers + authors);
  // Every work that was sold has one owner.
  const holdings = await Promise.all(
    users.map(async user => (await ask(user, 'GET', '/my/holdings')).data.total),
  );
  // The first test left one holding, so more than one shows that an auction in this test was won
  // too.
  expect(holdings.reduce((sum, count) => sum + count, 0)).toBeGreaterThan(1);
});

test('a generation credits the author of a shared prompt once, and thousands of works are listed page by page', async () => {
  const node = {
    id: 'authored',
    type: 'prompt',
    position: { x: 0, y: 0 },
    data: { name: '词', prompt: '雨夜' },
  };
  const chain = {
    version: 1,
    rootNodeId: 'authored',
    mode: 'IMAGE',
    nodes: [node],
    connections: [],
    assets: [],
  };
  // Replaces the image defaults of submit. Type 6 is the sixth prompt type, whose slug is
  // "library".
  const share = {
    listing_kind: 'free',
    mode: 'prompt',
    type_id: 6,
    category_id: null,
    content_hash: '',
    chain,
  };
  const { data: work } = await submit(he, { ...share, origins: [{ node_id: 'authored', kind: 'authored' }] });
  await practice('reviews');
  await ask(she, 'POST', '/favorites', { template_id: work.id });
  expect((await ask(she, 'GET', '/favorites')).data.items).toMatchObject([
    { prompt: '雨夜', type_slug: 'library' },
  ]);
  const report = { generation_ref: 'r1', template_ids: [work.id] };
  // The same generation is reported twice under one reference, and the author must still find a
  // single entry.
  for (let time = 0; time < 2; time++) await ask(she, 'POST', '/api/rebate/attributions', report);
  expect((await ask(he, 'GET', '/my/rebates')).data.legs).toMatchObject([{ template_id: work.id }]);

  await practice('plaza?works=10000');
  const { data } = await ask(she, 'GET', '/templates?board=free&rank=use&page=3&page_size=24');
  expect(data.items).toHaveLength(24);
  // Of 20 example works in a row 14 are free, 8 prompts and 6 images, so 10,000 bring about 7,000.
  expect(data.total).toBeGreaterThan(5000);
  expect((await fetch(data.items[0].cover_url)).headers.get('content-type')).toBe('image/jpeg');
});

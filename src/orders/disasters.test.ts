/** Plays at random what can happen to orders, and looks that nothing is paid twice or lost. */
import { orderDevice } from '@tests/builders/orderBook';
import { seededRandom } from '@tests/builders/seededRandom';
import { expect, test } from 'vitest';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { submitPaid } from '@/models/transport/deliveryOutcome';
import { RefusedMediaError } from '@/storage/media/assetBytes';
import type { OrderKind } from './records';

const never = new Promise<never>(() => {});
const refused = (status: number) => Object.assign(new Error(`HTTP ${status}`), { status });

/** One place, whose user wants another film as soon as he has one. Answers what was paid twice. */
async function play(seed: number): Promise<string[]> {
  const random = seededRandom(seed);
  const device = orderDevice();
  const films = new Map<string, 'paid' | 'failed' | 'shown'>();
  const paid = () => [...films].filter(([, state]) => state === 'paid').map(([id]) => id);
  const faults: string[] = [];
  let isCalm = false;
  /** Takes a moment. Each of these strikes in one of ten cases. */
  async function strike(...disasters: (() => unknown)[]) {
    await new Promise(resolve => setTimeout(resolve, random() * 3));
    if (!isCalm) await disasters[Math.floor(random() * 10)]?.();
  }
  const fail = (error: Error) => () => Promise.reject(error);

  const kind: OrderKind<string, string> = {
    name: 'test.film',
    async collect(id) {
      const lose = () => films.set(id, 'failed');
      await strike(fail(refused(502)), fail(refused(404)), fail(new Error('生成超时')), lose);
      if (films.get(id) === 'failed') throw new TaskFailedError('内容违规');
      return id;
    },
    async keep(id) {
      await strike(fail(new RefusedMediaError('HTTP 403', 403)), fail(new Error('ENOSPC')));
      return id;
    },
  };

  function openPage() {
    const page = device.openPage();
    let isAlive = true;
    page.book.registerKinds({ [kind.name]: async () => kind });
    async function want(isResumed = false) {
      const options = { signal: new AbortController().signal, isResumed };
      await page.book.during({ id: 'n' }, options, async run => {
        const film = await run.order(kind, {
          wish: 'film',
          send: ({ order, accepted }) =>
            submitPaid(order, async () => {
              await strike(fail(refused(402)));
              if (!isAlive) return never;
              const id = `${films.size}`;
              if (paid().length > 0) faults.push(`${id} was paid for while ${paid()} was to be had`);
              films.set(id, 'paid');
              await strike(fail(refused(502)));
              await accepted(id);
              return undefined;
            }),
        });
        await strike(fail(new Error('a later step')));
        if (isAlive) films.set(film, 'shown');
      });
    }
    function kill() {
      isAlive = false;
      page.kill();
    }
    return { ...page, want, kill };
  }

  let page = openPage();
  let work = page.want().catch(() => {});
  for (let turn = 0; turn < 12; turn++) {
    const luck = random();
    if (luck < 0.3) {
      page.kill();
      page = openPage();
      work = page.want(await page.book.isBegun({ id: 'n' })).catch(() => {});
    } else if (luck < 0.4) void page.book.collectLeft(new AbortController().signal).catch(() => {});
    else {
      if (luck < 0.7) await work;
      // In the same window or in another one.
      work = (luck < 0.6 ? page : openPage()).want().catch(() => {});
    }
    await strike();
  }
  isCalm = true;
  await work;
  // What nobody has answered is asked about, and all else is there.
  await page.want().catch(error => expect(error.message).toContain('提交结果未知'));
  return faults;
}

test('nothing is paid twice, whatever happens between its order and its delivery', async () => {
  const faults = await Promise.all(Array.from({ length: 100 }, (_, seed) => play(seed)));
  expect(Object.entries(faults).filter(([, found]) => found.length > 0)).toEqual([]);
});

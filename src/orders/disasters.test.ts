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

interface Film {
  wish: string;
  state: 'paid' | 'failed' | 'shown';
  /** Since when no run is at work with it. */
  leftAt?: number;
}

/**
 * One place, for which its user wants a film by each of the models, and another as soon as he has that. All of them need
 * the same sound. Answers what was paid twice.
 */
async function play(seed: number, models: readonly string[]): Promise<string[]> {
  const random = seededRandom(seed);
  const device = orderDevice();
  const films = new Map<string, Film>();
  const toBeHad = () => [...films].filter(([, { state }]) => state === 'paid');
  const faults: string[] = [];
  let time = 0;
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
      const film = films.get(id);
      const lose = () => film && Object.assign(film, { state: 'failed' });
      await strike(fail(refused(502)), fail(refused(404)), fail(new Error('生成超时')), lose);
      if (film?.state === 'failed') throw new TaskFailedError('内容违规');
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
    async function want(model: string, isResumed = false) {
      const options = { signal: new AbortController().signal, isResumed };
      const begunAt = time++;
      const wishes = ['sound', model];
      const given: Film[] = [];
      const run = page.book.during({ id: 'n' }, options, async run => {
        for (const wish of wishes) {
          const id = await run.order(kind, {
            wish,
            send: ({ order, accepted }) =>
              submitPaid(order, async () => {
                await strike(fail(refused(402)));
                if (!isAlive) return never;
                const id = `${films.size}`;
                const had = toBeHad().filter(([, film]) => film.wish === wish);
                if (had.length > 0)
                  faults.push(`${wish} ${id} was paid for while ${had[0]?.[0]} was to be had`);
                films.set(id, { wish, state: 'paid' });
                await strike(fail(refused(502)));
                await accepted(id);
                return undefined;
              }),
          });
          const film = films.get(id);
          if (film) given.push(film);
        }
        await strike(fail(new Error('a later step')));
      });
      return run.then(
        () => {
          if (!isAlive) return undefined;
          for (const film of given) film.state = 'shown';
          // Whoever wants something else after a failure has done without it.
          for (const [, film] of toBeHad()) if ((film.leftAt ?? time) < begunAt) film.state = 'shown';
          return undefined;
        },
        (error: Error) => {
          for (const [, film] of toBeHad()) if (wishes.includes(film.wish)) film.leftAt = time++;
          return error.message;
        },
      );
    }
    function kill() {
      isAlive = false;
      page.kill();
    }
    return { ...page, want, kill };
  }

  let page = openPage();
  const works = models.map(model => page.want(model));
  for (let turn = 0; turn < 12; turn++) {
    const luck = random();
    const which = Math.floor(random() * models.length);
    const model = models[which] as string;
    if (luck < 0.3 && models.length === 1) {
      page.kill();
      page = openPage();
      works[which] = page.want(model, await page.book.isBegun({ id: 'n' }));
    } else if (luck < 0.4) void page.book.collectLeft(new AbortController().signal).catch(() => {});
    else {
      if (luck < 0.7) await works[which];
      works[which] = (luck < 0.6 ? page : openPage()).want(model);
    }
    device.isFull = random() < 0.1;
    await strike();
  }
  device.isFull = false;
  isCalm = true;
  await Promise.all(works);
  // What nobody has answered is asked about, a failure is told of, and all else is there.
  for (const model of models) expect((await page.want(model)) ?? '').toMatch(/^$|提交结果未知|内容违规/);
  return faults;
}

test.each([[['a']], [['a', 'b']]])(
  'nothing is paid twice, whatever happens between its order and its delivery: %s',
  async models => {
    const faults = await Promise.all(Array.from({ length: 100 }, (_, seed) => play(seed, models)));
    expect(Object.entries(faults).filter(([, found]) => found.length > 0)).toEqual([]);
  },
);

/*
 * Checks that the order book pays once for a wish and still delivers it after failures, kills,
 * logouts, moves and full disks. A device holds what outlives a page: its orders, the account, the
 * clock and whether the disk is full; pages opened on it act as windows, and a killed one leaves
 * its records to the next. Most tests arm a failure on the upstream first, run an order through
 * make or book.during, and then ask again from the same or another page. The entries in
 * service.charged, and the task numbers that grow with them, show whether a second order went out.
 */
import { make, once, type Page, signal, type Upstream, upstream } from '@tests/builders/filmUpstream';
import { orderDevice, somePlace } from '@tests/builders/orderBook';
import { expect, onTestFinished, test, vi } from 'vitest';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { submitPaid } from '@/models/transport/deliveryOutcome';
import { buildHttpError, makeTransportError } from '@/models/transport/errors';
import { wrapError } from '@/models/transport/wrapError';
import { RefusedMediaError } from '@/storage/media/assetBytes';
import type { OrderKind, OrderPayment, RunRecord } from './records';

/**
 * Stands for a call that gets no answer. Whatever awaits it hangs, so a test has to start such a
 * run without awaiting it, or kill its page.
 */
const never = new Promise<never>(() => {});
/**
 * Makes a new error at each call. Thrown by a submission it leaves open whether the order was
 * taken, which ends in 提交结果未知; thrown by a question about a task it costs nothing, as asking again
 * is free.
 */
const lost = () => Object.assign(new Error('ECONNRESET'), { status: 502 });

interface Disaster {
  /** Happens during the first try, which may end badly or not at all. */
  strike(upstream: Upstream, device: ReturnType<typeof orderDevice>): void;
  /** Between the two. */
  meanwhile?(device: ReturnType<typeof orderDevice>, page: Page): void;
  /** The first page dies, and another goes on with what it has begun. */
  isKilled?: boolean;
}

/**
 * The keys become the test titles. Each entry breaks one step of the first try; the shared test
 * below then accepts the film from that try or from a second one, but not a second charge.
 */
const disasters: Record<string, Disaster> = {
  'the question is cut off': { strike: ({ film }) => once(film.collect, () => Promise.reject(lost())) },
  'one 404 to a question': {
    // A single 404 is no proof that the task is gone, so the book may not give up the order over
    // it.
    strike: ({ film }) =>
      once(film.collect, () => Promise.reject(Object.assign(new Error(), { status: 404 }))),
  },
  'an outage of minutes during the download': {
    // Arms twenty refusals, one for each try to store the file, so that a few quick retries are
    // not enough to get past them.
    strike({ film }) {
      for (let time = 0; time < 20; time++)
        once(film.keep, () => Promise.reject(new RefusedMediaError('HTTP 503', 503)));
    },
  },
  'a link that has expired': {
    // The 403 sits in the cause, under an error with another message and no status of its own. The
    // link has to be recognised as dead from there and asked for anew, since trying the same one
    // again would bring nothing.
    strike({ film }) {
      once(film.collect, async () => 'https://cdn/expired');
      const cause = new RefusedMediaError('HTTP 403', 403);
      once(film.keep, () => Promise.reject(new Error('保存失败', { cause })));
    },
  },
  'a disk that is full from the order on': {
    // The disk fills before the task is accepted, so its number can't be written at first and
    // there is room again after 20 ms. With the two steps swapped, the number would be stored in
    // time and the case would test nothing.
    strike({ answer }, device) {
      once(answer, (payment: OrderPayment, task: string) => {
        device.isFull = true;
        setTimeout(() => {
          device.isFull = false;
        }, 20);
        return payment.accepted(task);
      });
    },
  },
  'a wait that ends too early': {
    // A plain error, unlike a TaskFailedError: the waiting has ended, not the task, so the order
    // must stay open to be collected.
    strike: ({ film }) => once(film.collect, () => Promise.reject(new Error('生成超时'))),
  },
  'a kill while the film is made': { strike: ({ film }) => once(film.collect, () => never), isKilled: true },
  'a kill during the download': { strike: ({ film }) => once(film.keep, () => never), isKilled: true },
  'another account in between': {
    strike: ({ film }) => once(film.collect, () => never),
    isKilled: true,
    // Runs after the second page is opened and before it is asked for the film. The order belongs
    // to account a, so the resumed run has to sit out the 20 ms under b instead of failing or
    // ordering with b's key.
    meanwhile(device, page) {
      device.account = 'b';
      setTimeout(() => page.logIn('a'), 20);
    },
  },
};

test.each(Object.entries(disasters))(
  'paid once and delivered: %s',
  async (_, { strike, meanwhile, isKilled }) => {
    const device = orderDevice();
    const service = upstream();
    const first = device.openPage();
    // Must come before make, which may reach the broken step at once.
    strike(service, device);
    // The error becomes a value, so a first try that fails early is no unhandled rejection and can
    // be compared with the film below.
    const early = make(first, service).catch((error: unknown) => error);
    let page = first;
    if (isKilled) {
      // Gives the first page time to reach the step that hangs; killed sooner, it might not have
      // ordered anything yet.
      await new Promise(resolve => setTimeout(resolve, 20));
      first.kill();
      page = device.openPage();
    }
    meanwhile?.(device, page);
    // The first try isn't awaited after a kill, because its promise may never settle.
    const film = isKilled ? undefined : await early;
    // A first try that has delivered is enough, and asking again would be a new order. Otherwise
    // the same wish is made again, as a resumed run if the page was killed and as an ordinary one
    // if it wasn't.
    expect(film === 'asset://task-1' ? film : await make(page, service, isKilled)).toBe('asset://task-1');
    // Compares the whole list: a second order would add an entry, and one under the other account
    // would carry another key.
    expect(service.charged).toEqual(['key-a']);
  },
);

test('an answer that never came is asked about, and ordered again only when the user says so', async () => {
  const device = orderDevice();
  const service = upstream();
  service.answer.mockRejectedValueOnce(lost());
  await expect(make(device.openPage(), service)).rejects.toThrow('提交结果未知');
  const mayOrderAgain = vi.fn(async () => false);
  const page = device.openPage({ mayOrderAgain });
  // A resumed run goes on by itself, so it reports the doubt without putting the question to the
  // user. Only the ordinary run after it asks, and gets false.
  await expect(make(page, service, true)).rejects.toThrow('提交结果未知');
  expect(mayOrderAgain).not.toHaveBeenCalled();
  await expect(make(page, service)).rejects.toThrow('提交结果未知');
  // The request without an answer counts as a charge, so one entry means that neither later try
  // has sent anything. After the user's yes the next order is the second charge, hence task-2.
  expect(service.charged).toHaveLength(1);
  mayOrderAgain.mockResolvedValue(true);
  await expect(make(page, service)).resolves.toBe('asset://task-2');
});

test('what fills its place alone is asked about also when something else is wanted next', async () => {
  const device = orderDevice();
  const service = upstream();
  // The same upstream, with a kind that allows one order per place. For it a doubt blocks the
  // whole place, whatever the wish, while for the ordinary kind it blocks the same wish alone.
  const only = { ...service, film: { ...service.film, isOnePerPlace: true } };
  service.answer.mockRejectedValueOnce(lost());
  await expect(make(device.openPage(), only)).rejects.toThrow('提交结果未知');
  await expect(make(device.openPage(), only, false, 'other')).rejects.toThrow('提交结果未知');
  expect(service.charged).toHaveLength(1);
  await make(device.openPage(), service, false, 'of another kind');
  const mayOrderAgain = vi.fn(async () => true);
  const page = device.openPage({ mayOrderAgain });
  // One yes settles the doubt: the order for "other" uses it up, and "third" finds nothing left to
  // ask about.
  for (const wish of ['other', 'third']) await make(page, only, false, wish);
  expect(mayOrderAgain).toHaveBeenCalledOnce();

  // Another run that still waits for its answer is no doubt.
  service.answer.mockImplementationOnce(() => never);
  void make(device.openPage(), only, false, 'slow');
  // The fifth charge is the slow one, after the lost answer, the other kind, "other" and "third".
  // Waiting for it makes sure that the slow request is out before "fourth" begins, which must then
  // go through without a question.
  await vi.waitFor(() => expect(service.charged).toHaveLength(5));
  await make(device.openPage(), only, false, 'fourth');
});

test('a kill before the answer leaves a doubt; one before the request leaves nothing', async () => {
  const device = orderDevice();
  const service = upstream();
  service.answer.mockImplementationOnce(() => never);
  const page = device.openPage();
  void make(page, service);
  await new Promise(resolve => setTimeout(resolve, 10));
  // The request has left and has no answer, so the page counts it as in the air. Killed now, it
  // leaves a record from which nobody can tell whether the order was taken.
  expect(page.inTheAir.size).toBe(1);
  page.kill();
  await expect(make(device.openPage(), service)).rejects.toThrow('提交结果未知');

  const early = device.openPage();
  // This send hangs before it reports that anything leaves, as during an upload, so nothing is in
  // the air and the kill costs nothing.
  const uploading = { wish: 'other', send: () => never };
  void early.book.during(somePlace, { signal: signal() }, run => run.order(service.film, uploading));
  await new Promise(resolve => setTimeout(resolve, 10));
  expect(early.inTheAir.size).toBe(0);
  early.kill();
  // Resumed, and yet it may order: the run was begun, and its record shows that no request went
  // out. The lost answer above was the first charge, so this is task-2.
  await expect(make(device.openPage(), service, true, 'other')).resolves.toBe('asset://task-2');
});

test('whoever logs out while a film is made has it after the next login, and no error before', async () => {
  const device = orderDevice();
  const service = upstream();
  const page = device.openPage();
  // Logs the account out in the middle of a question and answers as the server would, with a 401
  // wrapped in another message. The run must read this as a missing login and wait the 20 ms for
  // it, not pass the error on.
  once(service.film.collect, async () => {
    device.account = undefined;
    setTimeout(() => page.logIn('a'), 20);
    const refusal = '{"code":"SESSION_REQUIRED","message":"请先登录"}';
    throw wrapError(buildHttpError('GET', '', 401, '', refusal), '查询失败');
  });
  await expect(make(page, service)).resolves.toBe('asset://task-1');
});

test('what was ordered with a key alone is had by whoever has logged in since', async () => {
  const device = orderDevice();
  const service = upstream();
  // Without an account the order has no owner who could be waited for, so it goes to account a
  // later instead of being held back from it.
  device.account = undefined;
  once(service.film.collect, () => Promise.reject(new Error('生成超时')));
  await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
  device.account = 'a';
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-1');
});

test('what one account has paid for is not used up by what another makes for the same place', async () => {
  const device = orderDevice();
  const service = upstream();
  // Throws the film as the message of an error: the order succeeds and its run fails, so the film
  // is paid for and fetched but counts as unused. Other tests below use the same trick.
  const failing = device.openPage().book.during(somePlace, { signal: signal() }, async run => {
    throw new Error(await run.order(service.film, service.wish()));
  });
  await expect(failing).rejects.toThrow('asset://task-1');
  device.account = 'b';
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-2');
  device.account = 'a';
  // Account b has paid for its own film at this place in between. Were orders matched by place and
  // wish alone, b would have got task-1, and a would now pay again.
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-1');
});

test('what an account has begun outside of projects goes on when it is back, whatever another has made there', async () => {
  const device = orderDevice();
  const service = upstream();
  // A place without a project, so nothing but the account tells the two runs here apart.
  const place = { id: 'speech', part: 'voice' };
  // Resumed, it collects whatever was begun here without naming a wish; otherwise it orders the
  // usual one.
  const speak = ({ book }: Page, isResumed = false) =>
    book.during(place, { signal: signal(), isResumed }, run =>
      isResumed ? run.collect(service.film) : run.order(service.film, service.wish()),
    );
  once(service.film.collect, () => never);
  const first = device.openPage();
  void speak(first);
  await vi.waitFor(() => expect(service.film.collect).toHaveBeenCalled());
  first.kill();
  device.account = 'b';
  await expect(speak(device.openPage())).resolves.toBe('asset://task-2');
  device.account = 'a';
  const page = device.openPage();
  expect(await page.book.isBegun(place)).toBe(true);
  await expect(speak(page, true)).resolves.toBe('asset://task-1');
  // Delivery ends the run's record. If it stayed, each new page would take up a finished run
  // again.
  expect(await page.book.isBegun(place)).toBe(false);
});

/** Each account orders something for the same node, and is killed over it. */
async function leaveBehind(accounts: readonly string[]) {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown).mockReturnValue(never);
  for (const [index, account] of accounts.entries()) {
    device.account = account;
    const page = device.openPage();
    void make(page, service, false, account);
    // The question about a task comes after its order was accepted, so the page is killed with a
    // known task and leaves no doubt behind.
    await vi.waitFor(() => expect(service.film.collect).toHaveBeenCalledTimes(index + 1));
    page.kill();
  }
  // From here on a question is answered with the task's own id, so the result shows directly whose
  // order was collected.
  vi.mocked(service.film.collect as (task: string) => unknown).mockImplementation(async task => task);
  return { device, service };
}

test('what an account has ordered for a node waits for it, though another one had begun something there before', async () => {
  const { device, service } = await leaveBehind(['b', 'a']);
  device.account = 'b';
  const page = device.openPage();
  // Started while b is logged in, so it has to wait for a. Taking the first record of the node
  // would bring b's task-1 instead of task-2.
  const resumed = make(page, service, true, 'a');
  await new Promise(done => setTimeout(done, 20));
  page.logIn('a');
  await expect(resumed).resolves.toBe('task-2');
  expect(service.charged).toHaveLength(2);
});

test.each(['task-1', 'task of another device'])(
  'an account gets what its node waits for, though another one has begun something there since: %s',
  async task => {
    // Account b has begun last here, so the latest record of the node is the wrong one for a. A
    // task given by name decides, be it a's own or one that this device has no record of.
    const { device, service } = await leaveBehind(['a', 'b']);
    device.account = 'a';
    const resumed = device
      .openPage()
      .book.during(somePlace, { signal: signal(), isResumed: true }, run => run.collect(service.film, task));
    await expect(resumed).resolves.toBe(task);
  },
);

test('what is added to an account’s own things waits until that one is back', async () => {
  const device = orderDevice();
  let claim = () => {};
  const claimed = new Promise<void>(resolve => {
    claim = resolve;
  });
  const page = device.openPage({ whenHolding: () => claimed });
  // Its keep returns the account at the moment of storing, so the final result proves under whom
  // the voice was added.
  const voice = { name: 'test.voice', isForAccount: true, keep: vi.fn(async () => device.account) };
  const send = vi.fn(({ order }: OrderPayment) =>
    submitPaid(order, async () => {
      // The account changes while the request is under way: it was paid for by a, but b is there
      // when the answer comes.
      device.account = 'b';
      return 'voice';
    }),
  );
  const made = page.book.during(somePlace, { signal: signal() }, run =>
    run.order(voice, { wish: 'voice', send }),
  );
  // This wait and the next one leave time for a premature call of keep; without them the checks
  // would pass before it could happen.
  await new Promise(done => setTimeout(done, 20));
  expect(voice.keep).not.toHaveBeenCalled();
  page.logIn('a');
  await new Promise(done => setTimeout(done, 20));
  // Its things come back a while after the login.
  expect(voice.keep).not.toHaveBeenCalled();
  // Two conditions must hold before keep may run: account a is back, and whenHolding has resolved.
  // The login alone meets just the first.
  claim();
  await expect(made).resolves.toBe('a');
  expect(send).toHaveBeenCalledWith(expect.objectContaining({ accountId: 'a' }));
});

test('a computer that slept between two questions has not looked for an hour', async () => {
  const device = orderDevice();
  const service = upstream();
  const missing = Object.assign(new Error(), { status: 404 });
  once(service.film.collect, () => Promise.reject(missing));
  once(service.film.collect, () => {
    // The clock jumps by 8 × 3,600,000 ms between two questions, yet the task was missed only
    // twice. Taking the difference in time for time spent looking would give up a task that the
    // third question finds.
    device.time += 8 * 3_600_000;
    return Promise.reject(missing);
  });
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-1');
});

test('a refusal and a failed task are over; the same wish is a new order', async () => {
  const device = orderDevice();
  const service = upstream();
  service.answer.mockRejectedValueOnce(Object.assign(new Error('余额不足'), { status: 402 }));
  await expect(make(device.openPage(), service)).rejects.toThrow('余额不足');
  vi.mocked(service.film.collect as () => unknown).mockRejectedValueOnce(new TaskFailedError('内容违规'));
  await expect(make(device.openPage(), service)).rejects.toThrow('内容违规');
  // The refusal was the first charge and the failed task the second, so a new order is task-3.
  // Both ends are certain, which is why the user isn't asked, unlike after a lost answer.
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-3');
  // And so is another take of what was delivered, also by a clock that was ahead.
  device.time -= 3_600_000;
  await expect(make(device.openPage(), service)).resolves.toBe('asset://task-4');
});

test('a task that never brings anything holds its wish only until the user orders it again', async () => {
  const device = orderDevice();
  const service = upstream();
  // For task-1 each question fails in the same way, but not with a TaskFailedError, so the book
  // can't take the order for finished.
  vi.mocked(service.film.collect as (task: string) => unknown).mockImplementation(async task => {
    if (task === 'task-1') throw new Error('任务已成功，但未返回媒体 URL');
    return `https://cdn/${task}`;
  });
  const mayOrderAgain = vi.fn(async () => false);
  const page = device.openPage({ mayOrderAgain });
  await expect(make(page, service)).rejects.toThrow('未返回');
  // The first failure ends in its error without a question to the user. Asking for the same wish
  // again raises it: a no repeats the error, a yes leads to task-2 as the second charge.
  expect(mayOrderAgain).not.toHaveBeenCalled();
  await expect(make(page, service)).rejects.toThrow('未返回');
  mayOrderAgain.mockResolvedValue(true);
  await expect(make(page, service)).resolves.toBe('asset://task-2');
  expect(service.charged).toHaveLength(2);
});

test('who orders again what was never answered hasn’t said so of a task that is still at work', async () => {
  const device = orderDevice();
  const service = upstream();
  const mayOrderAgain = vi.fn(async () => false);
  const page = device.openPage({ mayOrderAgain });
  vi.mocked(service.film.collect as () => unknown).mockRejectedValue(new Error('还没有做完'));
  await expect(make(page, service, false, 'slow')).rejects.toThrow('还没有做完');
  service.answer.mockRejectedValueOnce(lost());
  await expect(make(page, service, false, 'lost')).rejects.toThrow('提交结果未知');

  // One yes, after which the mock says no again. It must be spent on the lost order alone; the
  // slow one has a known task and needs its own answer.
  mayOrderAgain.mockResolvedValueOnce(true);
  const both = page.book.during(somePlace, { signal: signal() }, async run => {
    // The new order can't be collected either, as each question is rejected here. That error is
    // swallowed so that the run gets to the slow wish.
    await run.order(service.film, service.wish('lost')).catch(() => {});
    return run.order(service.film, service.wish('slow'));
  });
  await expect(both).rejects.toThrow('还没有做完');
  expect(mayOrderAgain).toHaveBeenCalledTimes(2);
  // Slow and lost were charged once each, and the yes adds one more for lost. A fourth entry would
  // mean that it had been applied to the slow task too.
  expect(service.charged).toHaveLength(3);
});

test('what a later step has failed on is used again, for as long as the upstream knows it', async () => {
  const device = orderDevice();
  const service = upstream();
  // Limits how long a fetched film may be used again. The two failed runs share task-1; once
  // 60,000 ms are added to the clock, the same wish is a new order.
  service.film.lastsMs = 60_000;
  const fail = () =>
    device.openPage().book.during(somePlace, { signal: signal() }, async run => {
      throw new Error(await run.order(service.film, service.wish()));
    });
  await expect(fail()).rejects.toThrow('asset://task-1');
  await expect(fail()).rejects.toThrow('asset://task-1');
  device.time += 60_000;
  await expect(fail()).rejects.toThrow('asset://task-2');
});

test('two windows that want the same get one order', async () => {
  const device = orderDevice();
  const service = upstream();
  // Both pages start before either has finished, so the second must find the order of the first
  // and share it. A race would show as task-2.
  const films = await Promise.all([make(device.openPage(), service), make(device.openPage(), service)]);
  expect(films).toEqual(['asset://task-1', 'asset://task-1']);
});

test('what only a document says is collected, never ordered', async () => {
  const device = orderDevice();
  const service = upstream();
  // Nothing was begun on this device and no task is named, so a resumed run has nothing to collect
  // and must not pay on its own.
  await expect(make(device.openPage(), service, true)).rejects.toThrow('请重新生成');
  const known = { ...service.wish(), known: 'task-9' };
  const { book } = device.openPage();
  const film = book.during(somePlace, { signal: signal(), isResumed: true }, run =>
    run.order(service.film, known),
  );
  await expect(film).resolves.toBe('asset://task-9');
  expect(service.charged).toEqual([]);
});

test('another page finds what was begun, and collects the latest of it without knowing more', async () => {
  const device = orderDevice();
  const service = upstream();
  once(service.film.collect, () => Promise.reject(new Error('生成超时')));
  const first = device.openPage();
  // Leaves task-1 behind as an order that timed out. The next wish becomes task-2 and is killed
  // while it waits, so the node has two open orders.
  await expect(make(first, service, false, 'earlier words')).rejects.toThrow('生成超时');
  once(service.film.collect, () => never);
  void make(first, service);
  await new Promise(resolve => setTimeout(resolve, 20));
  first.kill();
  const { book } = device.openPage();
  expect(await book.begunParts({ projectId: 'p', id: 'n' })).toEqual(['film']);
  const collect = (known?: string) =>
    book.during(somePlace, { signal: signal(), isResumed: true }, run => run.collect(service.film, known));
  // A document may mean another task: an earlier one, or another device's.
  await expect(collect('task-1')).resolves.toBe('asset://task-1');
  await expect(collect('task-9')).resolves.toBe('asset://task-9');
  // Without a task the latest order counts, and collecting the two named ones before hasn't used
  // it up.
  await expect(collect()).resolves.toBe('asset://task-2');
  expect(await book.begunParts({ projectId: 'p', id: 'n' })).toEqual([]);
  expect(service.charged).toHaveLength(2);
});

test('nothing is sent that can’t be noted', async () => {
  const device = orderDevice();
  const service = upstream();
  // The order must be written down before its request leaves. With the disk full that first write
  // fails, and the run stops while it is still free.
  device.isFull = true;
  await expect(make(device.openPage(), service)).rejects.toThrow();
  expect(service.charged).toEqual([]);
});

test.each(['uploads', 'first save'])(
  'a node that is deleted during its %s costs nothing until undo brings it back',
  async when => {
    const service = upstream();
    let undo = () => {};
    let present = Promise.resolve();
    // Swaps in a promise that stays open until undo resolves it, so whoever asks for the node from
    // now on waits.
    function deleteNode() {
      present = new Promise(resolve => {
        undo = resolve;
      });
    }
    // The node vanishes just before the save resolves, so its presence has to be checked after
    // saving; a check made earlier would have passed.
    const whenSaved = () =>
      new Promise<void>(resolve => {
        setTimeout(() => {
          if (when === 'first save') deleteNode();
          resolve();
        }, 5);
      });
    const page = orderDevice().openPage({
      // whenPresent is a function that reads the variable at each call. Passing the promise itself
      // would pin the state from before the deletion.
      follow: () => ({ whenPresent: () => present, whenSaved, stop() {} }),
    });
    const { wish, send } = service.wish();
    const uploading = (payment: OrderPayment) => {
      if (when === 'uploads') deleteNode();
      return send(payment);
    };
    const film = page.book.during(somePlace, { signal: signal() }, run =>
      run.order(service.film, { wish, send: uploading }),
    );
    // Longer than the 5 ms of the save, so a request that ignored the deletion would have been
    // charged by now.
    await new Promise(resolve => setTimeout(resolve, 20));
    expect(service.charged).toEqual([]);
    undo();
    await expect(film).resolves.toBe('asset://task-1');
  },
);

test.each(['before', 'after'])(
  'a node that is moved %s its wait has failed takes its order along',
  async when => {
    const device = orderDevice();
    const service = upstream();
    const moved = { ...somePlace, projectId: 'q' };
    let place = somePlace;
    const page = device.openPage({ placeNow: () => place });
    async function move() {
      // Changed before the orders are moved, so a run that asks for its place during the move is
      // already told the new one.
      place = moved;
      await page.book.moveNodes(new Map([['n', 'n']]), 'p', 'q');
    }
    once(service.film.collect, async () => {
      if (when === 'before') await move();
      throw new Error('生成超时');
    });
    await expect(make(page, service)).rejects.toThrow('生成超时');
    if (when === 'after') await move();
    expect([...device.orders.values()]).toMatchObject([{ place: moved, state: 'accepted' }]);
    const film = page.book.during(moved, { signal: signal() }, run =>
      run.order(service.film, service.wish()),
    );
    await expect(film).resolves.toBe('asset://task-1');
    expect([...device.orders.values()]).toMatchObject([{ state: 'delivered' }]);
  },
);

test.each(['before it is made', 'after its run has failed'])(
  'what was ordered while its node was elsewhere comes back with it %s',
  async when => {
    const device = orderDevice();
    const service = upstream();
    let now = 'p';
    const page = device.openPage({
      // Redirects places in project p alone to wherever the node is now; a place that already
      // names q is returned as it is.
      placeNow: place => (place.projectId === 'p' ? { ...place, projectId: now } : place),
    });
    async function move(from: string, to: string) {
      now = to;
      await page.book.moveNodes(new Map([['n', 'n']]), from, to);
    }
    const { wish, send } = service.wish();
    async function sendElsewhere(payment: OrderPayment) {
      const made = await send(payment);
      // The upstream has taken the order but nobody has asked for the film yet, so the node
      // returns with the task still running.
      if (when === 'before it is made') await move('q', 'p');
      return made;
    }
    const run = page.book.during(somePlace, { signal: signal() }, async run => {
      await move('p', 'q');
      await run.order(service.film, { wish, send: sendElsewhere });
      throw new Error('full');
    });
    await expect(run).rejects.toThrow('full');
    if (when === 'after its run has failed') await move('q', 'p');
    // The film was fetched and its run failed afterwards, so the record must be unused and back at
    // the first place. There the next run finds it without a second charge.
    expect([...device.orders.values()]).toMatchObject([{ place: somePlace, state: 'fetched' }]);
    await make(page, service);
    expect(service.charged).toHaveLength(1);
  },
);

test('a link that has not become a file is asked for anew once it may have expired', async () => {
  const device = orderDevice();
  const service = upstream();
  // With no way to store a file, the link itself is the product and is worth no more than its
  // lifetime.
  service.film.keep = undefined;
  vi.mocked(service.film.collect as () => unknown).mockResolvedValueOnce('https://cdn/expired');
  const fail = () =>
    device.openPage().book.during(somePlace, { signal: signal() }, async run => {
      throw new Error(await run.order(service.film, service.wish()));
    });
  await expect(fail()).rejects.toThrow('https://cdn/expired');
  // Two hours, 7,200,000 ms, after which the old link can't be handed out again. The same task is
  // asked for a new one, so the charge stays single.
  device.time += 2 * 60 * 60_000;
  await expect(fail()).rejects.toThrow('https://cdn/task-1');
  expect(service.charged).toHaveLength(1);
});

test('what nobody waits for is brought home before its links expire', async () => {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown).mockRejectedValueOnce(new Error('生成超时'));
  await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
  const { book } = device.openPage();
  book.registerKinds({ 'test.film': async () => service.film });
  await book.collectLeft(signal());
  // Fetched and not delivered: the file is stored, but no run has used it, so the next one with
  // this wish can still have it.
  expect([...device.orders.values()]).toMatchObject([{ state: 'fetched', product: 'asset://task-1' }]);
});

test.each(['the same', 'another'])(
  'who asks in %s window for what is fetched for nobody has it at once, also while no file can be stored',
  async window => {
    const device = orderDevice();
    function openPage() {
      // Each page gets a channel object of its own, because a BroadcastChannel doesn't hear its
      // own messages. It is closed after the test, as an open one could reach into the next.
      const asked = new BroadcastChannel('asked-orders');
      onTestFinished(() => asked.close());
      return device.openPage({ asked });
    }
    const service = upstream();
    vi.mocked(service.film.collect as () => unknown).mockRejectedValueOnce(new Error('生成超时'));
    await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
    const { book } = openPage();
    const keep = vi.fn(() => Promise.reject(new Error('无法访问存储路径')));
    book.registerKinds({ 'test.film': async () => ({ ...service.film, keep }) });
    void book.collectLeft(signal());
    await vi.waitFor(() => expect(keep).toHaveBeenCalled());
    // The one who asks can do with the link, so he mustn't wait for the storing that goes on
    // failing in the background.
    const shown = { ...service.film, keep: undefined };
    const asking = window === 'another' ? openPage().book : book;
    const film = asking.during(somePlace, { signal: signal() }, run => run.order(shown, service.wish()));
    await expect(film).resolves.toBe('https://cdn/task-1');
    expect(service.charged).toHaveLength(1);
  },
);

test('the same is a new order after a run that has ended well while the book was tidied up', async () => {
  const service = upstream();
  const { book } = orderDevice().openPage();
  for (const _ of [1, 2])
    await book.during(somePlace, { signal: signal() }, async run => {
      await run.order(service.film, service.wish());
      // Not awaited, so the tidying overlaps with the end of the run. If it kept the order marked
      // as unused, the second round would take the old film and the charges would stay at one.
      void book.collectLeft(signal());
    });
  expect(service.charged).toHaveLength(2);
});

test('a film that nobody waits for is not downloaded each half minute while there is no room for it', async () => {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown).mockRejectedValueOnce(new Error('生成超时'));
  await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
  const { book } = device.openPage();
  const from = device.time;
  const keep = vi.fn(async () => {
    if (device.time - from < 3_600_000) throw new Error('ENOSPC');
    return 'asset://film';
  });
  book.registerKinds({ 'test.film': async () => ({ ...service.film, keep }) });
  await book.collectLeft(signal());
  // Storing fails for the first hour. A try each half minute would make 3,600 / 30 = 120
  // downloads, so a bound of 20 demands growing pauses.
  expect(keep.mock.calls.length).toBeLessThan(20);
});

test('what is just being stored for nobody is stored once, also when somebody asks for it then', async () => {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown).mockRejectedValueOnce(new Error('生成超时'));
  await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
  const page = device.openPage();
  page.book.registerKinds({ 'test.film': async () => service.film });
  let store = (_: string) => {};
  once(service.film.keep, () => new Promise<string>(resolve => (store = resolve)));
  void page.book.collectLeft(signal());
  // store gets its real function only when keep is called, so resolving it earlier would do
  // nothing and leave the film hanging.
  await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalled());
  const film = make(page, service);
  await new Promise(resolve => setTimeout(resolve, 20));
  store('asset://task-1');
  await expect(film).resolves.toBe('asset://task-1');
  expect(service.film.keep).toHaveBeenCalledOnce();
});

test('a file that is still to come is tried no further once its order was given up', async () => {
  const { book } = orderDevice().openPage();
  const keep = vi.fn(() => Promise.reject(new RefusedMediaError('HTTP 503', 503)));
  const kind = { name: 'test.file', keep };
  await book.during(somePlace, { signal: signal() }, run => run.keepShown(kind, 'https://cdn/film'));
  await book.giveUp(({ projectId }) => projectId === 'p');
  // Counted once giving up is done, since tries before that are allowed. The 50 ms leave room for
  // one that was still planned.
  const tries = keep.mock.calls.length;
  await new Promise(resolve => setTimeout(resolve, 50));
  expect(keep).toHaveBeenCalledTimes(tries);
});

test('what has failed while nobody waited for it leaves no note that it goes on', async () => {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown)
    .mockRejectedValueOnce(new Error('生成超时'))
    .mockRejectedValueOnce(lost())
    .mockRejectedValueOnce(new TaskFailedError('内容违规'));
  await expect(make(device.openPage(), service)).rejects.toThrow('生成超时');
  const onNote = vi.fn();
  const { book } = device.openPage({ onNote });
  book.registerKinds({ 'test.film': async () => service.film });
  await book.collectLeft(signal());
  // The lost connection sets the note and the failure of the task clears it. The first rejection
  // belongs to the earlier page and isn't among these calls.
  expect(onNote.mock.calls.map(([, note]) => note)).toEqual(['answer', undefined]);
});

test('the note that the service can’t be reached goes when it answers again, long before the film is there', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown)
    .mockRejectedValueOnce(wrapError(makeTransportError('poll', 'ECONNRESET'), '对口型失败'))
    .mockReturnValueOnce(never);
  const onNote = vi.fn();
  // Not awaited: the second question stays open, so the run doesn't end. The note has to go in the
  // second minute, though no film has come.
  void make(orderDevice().openPage({ onNote }), service);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onNote).toHaveBeenLastCalledWith(somePlace, 'answer');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onNote).toHaveBeenLastCalledWith(somePlace, undefined);
});

test('a disk that fills up while a film is made fails nothing, and nothing is ordered again', async () => {
  const begun = new Map<string, RunRecord>();
  const page = orderDevice().openPage({
    runs: {
      loadAll: async () => [...begun.values()],
      put: async run => void begun.set(run.id, run),
      // The run's record can't be removed, so it outlives the delivery. The resumed round then
      // finds it and must hand out the same film instead of failing or paying again.
      remove: () => Promise.reject(new Error('QuotaExceededError')),
    },
  });
  const service = upstream();
  for (const isResumed of [false, true]) expect(await make(page, service, isResumed)).toBe('asset://task-1');
  expect(service.charged).toHaveLength(1);
});

test('an answer that came when the disk was full is lost with the page until it is stored, which the page knows', async () => {
  const device = orderDevice();
  const page = device.openPage();
  const send = ({ order }: OrderPayment) =>
    submitPaid(order, async () => {
      // The disk fills before the picture is returned, so the answer reaches the user but not the
      // store. Until it is written or given up, the page must count it as in the air.
      device.isFull = true;
      return 'data:picture';
    });
  const ends = [
    () => (device.isFull = false),
    // What the user doesn't want is no reason to stay.
    () => page.book.giveUp(() => true),
  ];
  for (const end of ends) {
    const picture = page.book.during(somePlace, { signal: signal() }, run =>
      run.order({ name: 'test.picture' }, { wish: 'picture', send }),
    );
    await expect(picture).resolves.toBe('data:picture');
    expect(page.inTheAir.size).toBe(1);
    await end();
    await expect.poll(() => page.inTheAir.size).toBe(0);
  }
});

test.each(['this', 'another'])(
  'what could only be written late of an earlier order doesn’t take the place of the next, which is %s window’s',
  async window => {
    const device = orderDevice();
    const service = upstream();
    const page = device.openPage();
    // Storing the film fills the disk, so its delivery can't be noted yet and the late write stays
    // pending while the next order begins.
    once(service.film.keep, async () => {
      device.isFull = true;
      return 'asset://task-1';
    });
    await make(page, service);
    const next = window === 'this' ? page : device.openPage();
    // It has that film, too, and knows more of it than the disk.
    if (next !== page) await make(next, service);
    device.isFull = false;
    // The answer takes 20 ms to get lost, time in which the late write can happen. It must not
    // replace the record of the new order: the second try would then no longer know of the doubt.
    once(service.answer, async () => {
      await new Promise(resolve => setTimeout(resolve, 20));
      throw lost();
    });
    await expect(make(next, service)).rejects.toThrow('提交结果未知');
    await expect(make(next, service)).rejects.toThrow('提交结果未知');
    // The film and the lost order make two. In the case with another window, its first make shares
    // the film and adds no charge.
    expect(service.charged).toHaveLength(2);
  },
);

test('the note that names an account ends when that account is there, not when the film is', async () => {
  const device = orderDevice();
  const service = upstream();
  vi.mocked(service.film.collect as () => unknown).mockReturnValue(never);
  const first = device.openPage();
  void make(first, service);
  await vi.waitFor(() => expect(service.film.collect).toHaveBeenCalled());
  first.kill();
  device.account = 'b';
  const onNote = vi.fn();
  const page = device.openPage({ onNote });
  void make(page, service, true);
  await vi.waitFor(() => expect(onNote).toHaveBeenLastCalledWith(somePlace, 'account', 'a'));
  page.logIn('a');
  // The second question shows that the run goes on under a. It stays without an answer, so the
  // cleared note can't be due to a film.
  await vi.waitFor(() => expect(service.film.collect).toHaveBeenCalledTimes(2));
  expect(onNote).toHaveBeenLastCalledWith(somePlace, undefined);
});

test('an order reads what was ordered for its own place, however much the book holds', async () => {
  const device = orderDevice();
  const { book } = device.openPage();
  const picture: OrderKind<never, string> = { name: 'picture' };
  const order = (id: string) =>
    book.during({ projectId: 'p', id }, { signal: signal() }, run =>
      Promise.all(
        ['1', '2', '3', '4'].map(wish =>
          run.order(picture, {
            wish,
            async send({ order }) {
              // Reports that the request goes out, which has to be noted before the answer is
              // returned.
              await order.leaves();
              return `data:${wish}`;
            },
          }),
        ),
      ),
    );
  const reads: number[] = [];
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) {
    const before = device.readRecords;
    await order(id);
    reads.push(device.readRecords - before);
  }
  expect(device.orders.size).toBe(24);
  // Six places with four orders each give 24 records. Reading the whole book would cost more for
  // each further place, so equal counts show that an order looks at its own place alone.
  expect(new Set(reads).size).toBe(1);
  expect(reads[0]).toBeLessThan(20);
});

test('a link that a killed run was given becomes a file while its project stays closed', async () => {
  const device = orderDevice();
  const page = device.openPage();
  const direct: OrderKind<never, string> = { name: 'picture' };
  const send = async ({ order }: OrderPayment) => {
    await order.leaves();
    return 'https://expires';
  };
  void page.book.during(somePlace, { signal: signal() }, async run => {
    await run.order(direct, { wish: '猫', send });
    // Keeps the run open after it has its link, so that its record is still there when the page is
    // killed.
    return never;
  });
  const [kept, next] = [vi.fn(async () => 'asset://file'), device.openPage()];
  next.book.registerKinds({ picture: async () => ({ ...direct, keep: kept }) });
  await vi.waitFor(() => expect([...device.orders.values()]).toMatchObject([{ state: 'fetched' }]));
  await next.book.collectLeft(signal());
  // The page that holds the link is still alive, so storing is left to its run.
  expect(kept).not.toHaveBeenCalled();

  page.kill();
  kept.mockRejectedValueOnce(new RefusedMediaError('HTTP 403', 403));
  // The first look is refused with 403, the second stores the file and the third finds nothing to
  // do, which makes two calls. The catch lets the loop go on after a look that fails.
  for (let look = 0; look < 3; look++) await next.book.collectLeft(signal()).catch(() => {});
  expect(kept).toHaveBeenCalledTimes(2);
  expect([...device.orders.values()]).toMatchObject([{ product: 'asset://file', isKept: true }]);
});

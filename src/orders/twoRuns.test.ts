/** Two runs of one place at a time. */
import { make, once, type Page, signal, type Upstream, upstream } from '@tests/builders/filmUpstream';
import { orderDevice, somePlace } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';

/** Runs until it is told how to end. */
function begin({ book }: Page, { film, wish }: Upstream, ...wishes: string[]) {
  // Replaced at once, because a promise runs its executor synchronously.
  let end = (_?: Error) => {};
  const ending = new Promise<void>((resolve, reject) => {
    end = error => (error ? reject(error) : resolve());
  });
  // A failure is swallowed here, so a test can await the end of a run that is meant to fail.
  const ended = book
    .during(somePlace, { signal: signal() }, async run => {
      for (const what of wishes) await run.order(film, wish(what));
      await ending;
    })
    .catch(() => {});
  // May be called right away: `ending` is awaited only after the orders, so they are still fetched
  // first.
  return (error?: Error) => {
    end(error);
    return ended;
  };
}

test.each(['before', 'after'])(
  'what one had fetched that fails %s the other has ended well is paid once',
  async when => {
    const device = orderDevice();
    const service = upstream();
    const page = device.openPage();
    const failing = begin(page, service, 'sound', 'model a');
    const good = begin(page, service, 'sound', 'model b');
    // Three and not four: 'sound' is shared by both runs, and each model adds one.
    await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalledTimes(3));
    const ends = [() => failing(new Error('a later step')), () => good()];
    // Each end is awaited before the next begins, since their order is what the two cases differ
    // in.
    for (const end of when === 'before' ? ends : ends.reverse()) await end();
    // The book is tidied up meanwhile.
    device.time += 3_600_000;
    await page.book.collectLeft(signal());
    await begin(page, service, 'sound', 'model a')();
    // Still the first three: the failed run kept its claim on 'sound' and 'model a'.
    expect(service.charged).toHaveLength(3);
    // Now all of it has reached its place.
    await begin(page, service, 'sound', 'model a', 'model b')();
    // Three more, because runs that ended well have used up all three results.
    expect(service.charged).toHaveLength(6);
  },
);

test('what one has asked for in vain stays for its next try, also when the other has ended well', async () => {
  const service = upstream();
  const page = orderDevice().openPage();
  page.book.registerKinds({ 'test.film': async () => service.film });
  async function askInVain() {
    // A plain error isn't the upstream's word that the task failed, so the order stays open and
    // can be asked about again.
    once(service.film.collect, () => Promise.reject(new Error('生成超时')));
    await expect(make(page, service, false, 'model a')).rejects.toThrow('生成超时');
  }
  await askInVain();
  const good = begin(page, service, 'model b');
  // 'model a' failed before there was anything to keep, so this call belongs to 'model b'.
  await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalled());
  await askInVain();
  await page.book.collectLeft(signal());
  await good();
  await expect(make(page, service, false, 'model a')).resolves.toBe('asset://task-1');
  // One charge for each model: three tries at 'model a' cost one order.
  expect(service.charged).toHaveLength(2);
});

test.each(['before', 'after'])(
  'what one had fetched that is killed %s the other has ended well is paid once',
  async when => {
    const device = orderDevice();
    const service = upstream();
    const killed = device.openPage();
    begin(killed, service, 'sound', 'model a');
    await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalledTimes(2));
    const page = device.openPage();
    const good = begin(page, service, 'sound', 'model b');
    await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalledTimes(3));
    if (when === 'before') killed.kill();
    await good();
    // In the 'after' case this is the first kill: the run was still alive when the good one ended.
    killed.kill();
    // A killed run never ended well, so what it had fetched still waits for its place.
    expect(await page.book.isBegun(somePlace)).toBe(true);
    await begin(page, service, 'sound', 'model a')();
    expect(service.charged).toHaveLength(3);
    // The repeated run has ended well, and nothing is left to go on with.
    expect(await page.book.isBegun(somePlace)).toBe(false);
    await begin(page, service, 'sound', 'model a', 'model b')();
    expect(service.charged).toHaveLength(6);
  },
);

test('the same is a new order once both have ended well, and both at once', async () => {
  const device = orderDevice();
  const service = upstream();
  // Whichever comes second waits for the lock on the order and is then given the same one, even if
  // it is delivered by then: it changed after this run had opened.
  await Promise.all([make(device.openPage(), service), make(device.openPage(), service)]);
  await make(device.openPage(), service);
  // One for the pair, one for the run that was opened after both had ended.
  expect(service.charged).toHaveLength(2);
});

test('one that goes on with what was begun uses up nothing of the other, which is still at work', async () => {
  const device = orderDevice();
  const service = upstream();
  const page = device.openPage();
  const failing = begin(page, service, 'sound');
  await vi.waitFor(() => expect(service.film.keep).toHaveBeenCalledOnce());
  // It ends well, but the first run is still listed on the order, so the result isn't used up yet.
  await make(device.openPage(), service, true, 'sound');
  await failing(new Error('a later step'));
  await make(page, service, false, 'sound');
  // Had the second run used up the result, this last order would have been a second charge.
  expect(service.charged).toHaveLength(1);
});

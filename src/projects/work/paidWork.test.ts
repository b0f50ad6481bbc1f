/*
 * Plays one long story in drawing windows against a service whose answers the test holds back, to
 * see that each ordered page gets its result once. Pages are named after their situation: one
 * helper orders a page, another releases its answer, a third waits for the image. The steps build
 * on each other, as the final check compares the node's pages and the orders with the list of all
 * that was drawn.
 */
import { type DrawingWindow, openDrawingWindows } from '@tests/builders/drawingWindows';
import { expect, test, vi } from 'vitest';

const patience = { timeout: 30_000 };

test('whatever happens meanwhile, each paid result is in its own project, once', async () => {
  const { service, openWindow, kill } = await openDrawingWindows();
  const pages: string[] = [];
  const answered = new Set<string>();
  const answer = (page: string) => answered.add(page);
  // An order reads project/node/page, so 'film/node/undone' gives 'undone'.
  const pageOf = (taskId: string) => service.orders.get(taskId)?.split('/')[2] ?? '';
  // A task is held until its page is answered, so the test decides what happens between order and
  // result.
  service.ready = taskId => vi.waitUntil(() => answered.has(pageOf(taskId)), { timeout: 200_000 });

  // Replaced after the kill. The helpers read it when they are called, so they follow to the new
  // window.
  let window = await openWindow();
  const shownIn = async ({ call }: DrawingWindow, page: string) =>
    (await call('state')).pages.node?.[page]?.images.length;
  const draw = async (page: string) => {
    pages.push(page);
    await window.call('draw', 'node', page);
    // Returns only when the page's task is in service.stored, so a close or kill that follows
    // comes after that.
    await expect.poll(() => [...service.stored].map(pageOf), patience).toContain(page);
  };
  const arrives = (page: string, where = window) => expect.poll(() => shownIn(where, page), patience).toBe(1);

  await window.call('create', 'film', ['node']);
  await window.call('open', 'film');

  await draw('undone');
  await window.call('move', 'node');
  await window.call('remove', 'node');
  answer('undone');
  await window.call('undo');
  await arrives('undone');
  await window.call('redo');
  // The result came after both edits, so undoing the deletion and then the move must not take it
  // away.
  for (const _step of ['deletion', 'move']) await window.call('undo');
  expect(await shownIn(window, 'undone')).toBe(1);

  await draw('left for a copy');
  await window.call('save');
  await window.call('copy', 'film', 'copy');
  await window.call('open', 'copy');
  answer('left for a copy');
  await arrives('left for a copy');

  // The other window has the project now, and this one the work.
  await window.call('open', 'film');
  await draw('elsewhere');
  await window.call('close');
  const other = await openWindow();
  await other.call('open', 'film');
  answer('elsewhere');
  await arrives('elsewhere', other);
  await other.call('close');

  await window.call('open', 'film');
  await draw('on a full disk');
  await window.fillDisk(true);
  answer('on a full disk');
  await arrives('on a full disk');
  // The image already shows in the node although it can't be saved until there is room.
  expect(await window.call('save')).toBe(false);
  await window.fillDisk(false);
  expect(await window.call('save')).toBe(true);

  await draw('killed after the answer');
  await window.call('close');
  answer('killed after the answer');
  // No project is open here, so the answered result has to be kept until film is opened again.
  await expect.poll(() => window.call('waiting'), patience).toBeGreaterThan(0);
  await window.call('open', 'film');
  await draw('killed before the answer');
  await kill();
  answer('killed before the answer');

  window = await openWindow();
  await window.call('open', 'film');
  await arrives('killed before the answer');
  const drawn = pages.map(page => [page, { status: 'done', images: [expect.any(String)] }]);
  expect((await window.call('state')).pages.node).toMatchObject(Object.fromEntries(drawn));
  // Orders are kept by task id, so ordering a page again after the kill would add an entry and
  // fail here.
  expect([...service.orders.values()]).toEqual(pages.map(page => `film/node/${page}`));
}, 240_000);

/*
 * Checks two starts of one studio: after a restart of its host, and with the page's main script
 * blocked.
 */
import { expect, test } from 'vitest';
import { openStudio } from './studio';

const studio = await openStudio();

test('the page’s databases and settings survive a restart', async () => {
  const { page, restart } = studio;
  await page.evaluate(async () => {
    localStorage.setItem('journey', 'kept');
    const cache = await caches.open('journey');
    await cache.put('/kept', new Response('kept'));
    await DesktopBridge?.credentials?.save('corvane_cookies', 'session=1');
  });
  // The host gets the same port again, and with it the page the same origin, on which local
  // storage and caches depend.
  await restart();
  const found = await page.evaluate(async () => [
    localStorage.getItem('journey'),
    await (await caches.match('/kept'))?.text(),
    (await DesktopBridge?.credentials?.readAll())?.corvane_cookies,
  ]);
  expect(found).toEqual(['kept', 'kept', 'session=1']);
});

test('a page whose code never arrives offers to load again', async () => {
  const { page } = studio;
  // The fake clock must be in place before the reload, so that the page's timer runs on it and 15
  // seconds pass at once.
  await page.clock.install();
  await page.route('**/assets/index-*.js', route => route.abort());
  await page.reload();
  await page.clock.fastForward(15_000);
  await page.getByText('界面加载失败').waitFor();
  await page.unroute('**/assets/index-*.js');
  await page.getByRole('button', { name: '刷新重试' }).click();
  await page.getByPlaceholder('搜索项目').waitFor();
});

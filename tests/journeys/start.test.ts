import { afterAll, expect, test } from 'vitest';
import { openStudio } from './studio';

const studio = await openStudio();
afterAll(studio.close);

test('the page’s databases and settings survive a restart', async () => {
  const { page, restart } = studio;
  await page.evaluate(async () => {
    localStorage.setItem('journey', 'kept');
    const cache = await caches.open('journey');
    await cache.put('/kept', new Response('kept'));
    await DesktopBridge?.credentials?.save('corvane_cookies', 'session=1');
  });
  await restart();
  const found = await page.evaluate(async () => [
    localStorage.getItem('journey'),
    await (await caches.match('/kept'))?.text(),
    (await DesktopBridge?.credentials?.readAll())?.corvane_cookies,
  ]);
  expect(found).toEqual(['kept', 'kept', 'session=1']);
});

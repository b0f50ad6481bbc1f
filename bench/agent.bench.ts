/**
 * A hand pans the built studio's canvas with 5,000 nodes while the agent's page beside it is in an endless loop: the
 * 95th percentile of the frames' times against the same canvas with the agent's drawer closed.
 */

import { button, logIn, openProjectWith } from '@tests/journeys/steps';
import { openPage } from './canvas/pages';
import { makeLargeProject, viewportAt } from './canvas/project';
import { compareTimes } from './measure';
import { startStudio } from './studio';

const { folder, host, browser, sandbox, stop } = await startStudio();
try {
  const page = await openPage(browser, folder, await host.address());
  const studio = { page, folder, sandbox };
  await logIn(studio);
  await openProjectWith(studio, { ...(await makeLargeProject(folder)), viewport: viewportAt(20, 20, 0.6) });
  const openAgent = () => page.getByRole('button', { name: /^打开TavrelAgent/ }).click();
  const closeAgent = () => page.getByTitle(/^返回画布/).click();
  const message = page.frameLocator('iframe[title=TavrelAgent]').getByLabel('给 TavrelAgent 的消息');
  await openAgent();
  await button(studio, '我已知悉，继续').click();
  await button(studio, '开始下载').click();
  await message.waitFor();
  await closeAgent();

  async function pan(): Promise<number> {
    await page.evaluate(() => benchHand.settle());
    return page.evaluate(() => benchHand.pan(300, 40));
  }
  async function panBesideLoop(): Promise<number> {
    await openAgent();
    // It lasts longer than the hand pans.
    const loop = message.evaluate(() => {
      const end = performance.now() + 15_000;
      while (performance.now() < end);
    });
    const time = await pan();
    const isLooping = await Promise.race([loop.then(() => false), page.evaluate(() => true)]);
    if (!isLooping) throw new Error('The loop ended before the hand did.');
    await loop;
    await closeAgent();
    return time;
  }
  await compareTimes({
    name: 'agent: panning beside an agent that is in an endless loop',
    reference: 'the canvas with the drawer closed',
    ours: panBesideLoop,
    theirs: pan,
    limit: 1.25,
    rounds: 3,
  });
} finally {
  await stop();
}

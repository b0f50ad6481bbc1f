/**
 * A hand pans the built studio's canvas with 5,000 nodes while an answer of 60,000 characters, with tables and code,
 * streams into the chat beside it: the 95th percentile of the frames' times against the same canvas with the chat closed.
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

  /** About as long as the answer takes. */
  async function pan(): Promise<number> {
    await page.evaluate(() => benchHand.settle());
    return page.evaluate(() => benchHand.pan(500, 40));
  }
  async function panBesideAnswer(): Promise<number> {
    await button(studio, '展开 AI 对话').click();
    await button(studio, '会话列表').click();
    await button(studio, '+ 新对话').click();
    await page.getByLabel('输入消息').fill('写一篇长文');
    const time = pan();
    await page.keyboard.press('Enter');
    const frameTime = await time;
    await button(studio, '停止').waitFor({ state: 'hidden' });
    await button(studio, '关闭').click();
    return frameTime;
  }
  await compareTimes({
    name: 'chat: panning while a long answer streams',
    reference: 'the canvas with the chat closed',
    ours: panBesideAnswer,
    theirs: pan,
    limit: 1.25,
    rounds: 3,
  });
} finally {
  await stop();
}

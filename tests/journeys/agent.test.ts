/*
 * Starts the studio's host with an agent release written into the device's own folder, then drives
 * the canvas page and the agent's iframe side by side. The setup runs in order at the top level:
 * the release must exist before the host is given its path. Messages go in through the iframe, and
 * their effects are read from the nodes of the outer page.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeRelease } from '@sandbox/agent/standIn/release';
import { expect, test } from 'vitest';
import { button, logIn, newProject, patience } from './steps';
import { newBrowserProfile, newDevice } from './studio';

const device = await newDevice();
const release = join(device.folder, 'agent-release');
await writeRelease(release);
const host = device.startHost(['--no-window'], { TAVREL_AGENT_RUNTIME: release });
const page = await (await newBrowserProfile()).newPage();
await page.goto(await host.address());
const studio = { ...device, page };

const agent = page.frameLocator('iframe[title=TavrelAgent]');

async function say(text: string) {
  await agent.getByLabel('给 TavrelAgent 的消息').fill(text);
  await agent.getByLabel('给 TavrelAgent 的消息').press('Enter');
}

const runtimePid = async () =>
  Number(JSON.parse(await readFile(join(device.userData, 'qel', 'home', 'qel.pid'), 'utf8')).pid);

test('the agent answers beside the canvas, writes on it, and comes back after it has died', async () => {
  await logIn(studio);
  await newProject(studio, '智能体');
  await page.getByRole('button', { name: /^打开TavrelAgent/ }).click();
  await button(studio, '我已知悉，继续').click();

  await agent.getByLabel('给 TavrelAgent 的消息').waitFor(patience);
  await say('什么是升格镜头？');
  await agent.locator('.assistant').filter({ hasText: '升格镜头' }).waitFor(patience);
  await say('/addText {"text": "开场：雨夜"}');
  await page.locator('.react-flow__node').getByText('开场：雨夜').waitFor(patience);

  // A second page in the same browser context has another project open while the next message is
  // sent from the first. The text must land in the first project, and the second must stay at zero
  // nodes.
  const elsewhere = { ...device, page: await page.context().newPage() };
  await elsewhere.page.goto(page.url());
  await newProject(elsewhere, '另一个项目');
  await elsewhere.page.evaluate(() => DesktopBridge?.getCurrentVersion?.());
  await say('/addText {"text": "结尾：天亮"}');
  await page.locator('.react-flow__node').getByText('结尾：天亮').waitFor(patience);
  expect(await elsewhere.page.locator('.react-flow__node').count()).toBe(0);
  await elsewhere.page.close();

  process.kill(await runtimePid(), 'SIGKILL');
  await page.getByText('TavrelAgent 进程意外退出').waitFor(patience);
  await button(studio, '重试').click();
  await say('又见面了');
  await agent.locator('.assistant').filter({ hasText: '又见面了' }).waitFor(patience);
  // One node from before the kill and none doubled: the two texts written so far are still the
  // only nodes.
  expect(await page.locator('.react-flow__node').count()).toBe(2);

  // The studio hears of it, and can ask what would be lost.
  await page.evaluate(() =>
    window.addEventListener('keydown', event => {
      event.preventDefault();
      document.title = event.key;
    }),
  );
  // The key is pressed inside the iframe, while the listener sits on the outer window. Key events
  // do not cross frames by themselves, so the title changes only if the press is passed on.
  await agent.getByLabel('给 TavrelAgent 的消息').press('F5');
  await expect.poll(() => page.title()).toBe('F5');
});

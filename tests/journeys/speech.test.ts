/*
 * Drives the dubbing tool through lost answers, a full disk and restarts, and counts the orders
 * that the sandbox accepted to see what would be paid for. Both tests share one studio: the second
 * needs the first one's login and its project 配音, and starts on the canvas where the first one
 * ends.
 */
import { expect, test } from 'vitest';
import {
  button,
  fillDisk,
  isOnDisk,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  readDocument,
  sandboxRequests,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const words = '海边的猫在等一封信。';
const script = page.getByRole('textbox', { name: '配音文案' });
const orders = async () => (await sandboxRequests(studio, '/v1/audio/generations')).length;

test('a script outlives its window; its speech is ordered once, found in the history, and plays on the canvas', async () => {
  await logIn(studio);
  await newProject(studio, '配音');
  await button(studio, '配音工具').click();
  await button(studio, '语音合成').click();
  await script.click();
  await page.keyboard.type(words);
  await page.keyboard.press('Escape');
  await script.waitFor({ state: 'detached' });
  await button(studio, '配音工具').click();
  await expect.poll(() => script.textContent(), patience).toBe(words);

  await setFault(studio, { path: '/v1/audio/generations', kind: 'drop-after-accept', times: 1 });
  await button(studio, '生成语音').click();
  await page.getByText('不确定是否已扣费').waitFor(patience);
  // The service accepted the order before its answer was dropped, so it counts, and the page must
  // not have sent another by itself.
  expect(await orders()).toBe(1);

  await button(studio, '重试').click();
  await button(studio, '重新提交').click();
  await button(studio, '导入画布').waitFor(patience);
  await button(studio, '清空').click();
  await page.getByLabel('配音工具侧栏').getByRole('button', { name: '历史' }).click();
  await page.getByRole('button', { name: '更多' }).click();
  await menuRow(studio, '制作同款').click();
  await expect.poll(() => script.textContent(), patience).toBe(words);
  // The second order is the one that the user confirmed. Taking the script from the history adds
  // none.
  expect(await orders()).toBe(2);

  await button(studio, '导入画布').click();
  await page.keyboard.press('Escape');
  const sounds = async () => (await readDocument(studio))?.nodes.map(({ data }) => data?.audio);
  await expect.poll(sounds, patience).toEqual([expect.stringMatching(/^asset:/)]);

  const [imported] = await sounds();
  // Restarting earlier could end the host before the project's file names the sound.
  await expect.poll(() => isOnDisk(studio, String(imported)), patience).toBe(true);
  await studio.restart();
  await openProject(studio, '配音');
  const sound = page.locator('.react-flow__node');
  await sound.getByRole('button', { name: '播放' }).click();
  const time = () => sound.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime);
  // The playback position must really advance; a changed button would prove nothing.
  await expect.poll(time, patience).toBeGreaterThan(0.2);
});

test('a speech that a full disk kept back, and then a kill, comes when there is room, and is paid once', async () => {
  // The log still holds the first test's two orders, so one more makes three.
  const before = await orders();
  await button(studio, '配音工具').click();
  await button(studio, '语音合成').click();
  await script.click();
  await page.keyboard.type('潮水退了。');
  const freeDisk = await fillDisk(studio);
  await button(studio, '生成语音').click();
  await page.getByText('已生成，暂时无法取回').waitFor(patience);
  // With the page gone and the host killed, nothing held in memory can bring the speech back.
  await page.goto('about:blank');
  await studio.restart('SIGKILL');
  await freeDisk();
  await openProject(studio, '配音');
  await button(studio, '配音工具').click();
  await button(studio, '语音合成').click();
  await button(studio, '导入画布').waitFor(patience);
  await page.getByLabel('配音工具侧栏').getByRole('button', { name: '历史' }).click();
  await page.getByText('潮水退了。').first().waitFor();
  expect(await orders()).toBe(before + 1);
});

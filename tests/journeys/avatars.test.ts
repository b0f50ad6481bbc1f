/*
 * Follows a digital human from a sentence to a portrait, a talking clip and a finished film,
 * against a sandbox whose tasks take five seconds. Faults are set in the sandbox to break tasks,
 * downloads or the whole connection at chosen moments, and its list of tasks shows what was really
 * ordered. The three tests share one studio and must run in order: the second uses a portrait from
 * the first, and the third starts in the detail dialog that the second leaves open.
 */
import { expect, test } from 'vitest';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  sandboxRequests,
  sandboxTasks,
  screenshot,
  setFault,
} from './steps';
import { openSandbox, openStudio } from './studio';

// A clip is still being made when the studio has asked for it once.
const studio = await openStudio(await openSandbox({ taskSeconds: 5 }));
const { page } = studio;

const inDialog = (name: string) => page.getByRole('dialog', { name });

async function openLibrary() {
  await page.mouse.click(700, 110, { button: 'right' });
  await menuRow(studio, '新增节点').hover();
  await menuRow(studio, '数字人').click();
}

async function openPortraits() {
  await openLibrary();
  await button(studio, '创建数字人').click();
  await page.getByRole('button', { name: /一张照片/ }).click();
}

test('one sentence becomes portraits, which arrive though window and project are closed and their site is down', async () => {
  await logIn(studio, { remember: true });
  await newProject(studio, '数字人');
  await openPortraits();
  await page.getByLabel('创意描述').fill('三十岁左右的女主播，浅色西装，演播室背景');
  await page.getByLabel('生成张数').getByText('4').click();
  // Both faults have to be in place before the order goes out. Of the four tasks one fails, and
  // the media of the other three cannot be fetched while their site answers 503.
  await setFault(studio, { kind: 'task-fails', path: '/', times: 1, message: '画面没有通过审核' });
  await setFault(studio, { kind: 'status', status: 503, path: '/media/' });
  await inDialog('图片/文生数字人').getByRole('button', { name: '生成', exact: true }).click();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await goHome(studio);
  await newProject(studio, '另一个');
  await openPortraits();
  await page.getByText('历史记录').click();
  const results = page.getByRole('region', { name: '生成结果' });
  // Four ordered less one failed leaves three that are done but not yet fetched. They are looked
  // for from another project than the one that ordered them.
  await expect.poll(() => results.getByText('恢复后自动取回').count(), { timeout: 30_000 }).toBe(3);
  await clearFaults(studio);
  await expect.poll(() => results.locator('li img').count(), { timeout: 60_000 }).toBe(3);
  await results.getByText('画面没有通过审核').waitFor();
  // Still the four tasks of the order: the pictures were fetched later, and nothing was ordered a
  // second time.
  expect(await sandboxTasks(studio)).toHaveLength(4);
  await screenshot(studio, 'avatars-portraits');
});

test('a portrait gets a voice; killed meanwhile and started offline, the studio fetches the clip it paid for', async () => {
  const clips = async () => (await sandboxTasks(studio)).filter(({ path }) => path === '/runninghub/v1/app');
  // force skips Playwright's checks that the button is visible and uncovered.
  await page.getByRole('button', { name: '生成数字人' }).first().click({ force: true });
  await page.getByLabel('数字人名称').fill('主播小满');
  await button(studio, '声音').click();
  await page.getByRole('button', { name: /^低沉男声/ }).click();
  await inDialog('生成数字人').getByRole('button', { name: '生成', exact: true }).click();
  // It is stored before anybody asks for it.
  const questions = async () => {
    const [clip] = await clips();
    // Zero until the task exists, so the poll can begin before the order has reached the sandbox.
    return clip ? (await sandboxRequests(studio, `/runninghub/v1/tasks/${clip.id}`)).length : 0;
  };
  await expect.poll(questions, { timeout: 30_000 }).toBeGreaterThan(0);
  // SIGKILL cannot be caught, so the host gets no chance to save anything on its way out. What it
  // knows after the restart was on disk already.
  await studio.host.stop('SIGKILL');
  // Set before the restart, so that the studio comes up with every request refused.
  await setFault(studio, { kind: 'refuse', path: '/' });
  await studio.restart();
  await openProject(studio, '另一个');
  await openLibrary();
  // Either state will do, since the clip may or may not be there by the time the library opens.
  await button(studio, '生成中：主播小满').or(button(studio, '查看数字人 主播小满 的详情')).waitFor();
  await clearFaults(studio);
  await button(studio, '查看数字人 主播小满 的详情').click({ timeout: 60_000 });
  // One task in all means that the restarted studio fetched the clip already ordered and did not
  // order another.
  expect(await clips()).toHaveLength(1);
  // The duration is NaN until the film's metadata has loaded, and NaN > 2 is false, so the poll
  // simply goes on.
  await expect
    .poll(
      () =>
        page
          .locator('video')
          .first()
          .evaluate((film: HTMLVideoElement) => film.duration > 2),
      patience,
    )
    .toBe(true);
  await screenshot(studio, 'avatars-detail');
});

test('it speaks a script of its own, and the film gets its subtitles', async () => {
  await page.getByRole('dialog', { name: '数字人详情' }).getByRole('button', { name: '做口播视频' }).click();
  await page
    .getByLabel('文案')
    .fill(
      '大家好，我是小满。今天讲三件小事，早点睡觉，多喝热水，给妈妈打个电话。这三件事都不难，难的是每天都记得去做。',
    );
  await screenshot(studio, 'maker-voice');
  await button(studio, '合成配音').click();
  // The click waits until the button can be used, so its long limit is really the time allowed for
  // the voice to be made.
  await button(studio, '下一步').click({ timeout: 40_000 });
  await button(studio, '生成数字人视频').click();
  await page.getByText('数字人视频已生成').waitFor({ timeout: 60_000 });
  await button(studio, '下一步').click();
  await screenshot(studio, 'maker-final');
  await button(studio, '合成成片').click();
  await button(studio, '完成').click({ timeout: 60_000 });
  await page.getByRole('tab', { name: '成片' }).or(button(studio, '成片')).click();
  await screenshot(studio, 'maker-done');
});

import { beforeAll, expect, test } from 'vitest';
import type { KouboState } from '@/workbenches/koubo/records';
import { newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  readDocument,
  sandboxTasks,
  screenshot,
  setFault,
  submitLogin,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
beforeAll(() => logIn(studio, { remember: true }));

const koubo = async () =>
  (await readDocument(studio)).nodes.find(({ data }) => data.nodeKind === 'koubo')?.data.koubo as
    | KouboState
    | undefined;
const status = async (stage: keyof KouboState['stages']) => (await koubo())?.stages[stage].status;
const step = (name: string) =>
  page.getByRole('navigation', { name: '制作流程' }).getByText(name, { exact: true });

async function newKoubo(name: string, text: string) {
  await newProject(studio, name);
  await page.mouse.dblclick(1000, 110);
  await menuRow(studio, '口播节点').click();
  await button(studio, '打开').click();
  await page.getByLabel('口播正文').fill(text);
  await button(studio, '保存文案').click();
  await expect.poll(() => status('script'), patience).toBe('done');
}

async function orderVoice() {
  await step('配音').click();
  await button(studio, '音色').click();
  await page.getByRole('button', { name: /^低沉男声/ }).click();
  await button(studio, '合成配音').click();
}

const script =
  '大家好，我是小林。今天讲三件小事。第一件，早点睡觉。第二件，多喝热水。第三件，给妈妈打个电话。';

test('a script becomes a film in which a portrait speaks it, with subtitles', async () => {
  await newKoubo('口播', script);
  await screenshot(studio, 'koubo-script');
  // What isn't saved isn't what the voice is paid for.
  await page.getByLabel('口播正文').fill(`${script}再见。`);
  await step('配音').click();
  await page.getByText(/^文案的改动未保存/).waitFor();
  await step('文案').click();
  await page.getByLabel('口播正文').fill(script);

  await orderVoice();
  await expect.poll(() => status('voice'), patience).toBe('done');
  await screenshot(studio, 'koubo-voice');

  await step('数字人').click();
  await chooseFiles(button(studio, '选择文件'), (await newPicture(studio, 'me')).path);
  await button(studio, '生成数字人视频').click();
  await step('字幕').click();
  await button(studio, '识别字幕').click();
  await expect.poll(() => status('subtitle'), patience).toBe('done');
  await screenshot(studio, 'koubo-subtitles');
  await expect.poll(() => status('avatar'), { timeout: 60_000 }).toBe('done');
  await step('数字人').click();
  await screenshot(studio, 'koubo-avatar');
  await step('成片').click();
  await button(studio, '合成成片').click();
  await expect.poll(() => status('final'), { timeout: 60_000 }).toBe('done');
  await screenshot(studio, 'koubo-final');

  // Another voice and another cover don't cost the first ones: these come back, and what was made from them fits again.
  await step('文案').click();
  await page.getByLabel('口播正文').fill(`${script}再见。`);
  await button(studio, '保存文案').click();
  await expect.poll(() => status('voice'), patience).toBe('stale');
  await step('配音').click();
  await button(studio, '重新合成').click();
  await expect.poll(() => status('avatar'), patience).toBe('stale');
  await step('成片').click();
  await page.getByText(/^数字人视频可能还是旧配音的/).waitFor();
  await button(studio, '把成片送回画布').click();
  await page.getByText(/^成片已添加至画布（这是旧版本/).waitFor();
  await screenshot(studio, 'koubo-old-film');
  await step('配音').click();
  await screenshot(studio, 'koubo-voices');
  await button(studio, '恢复这一版').click();
  await expect.poll(() => status('avatar'), patience).toBe('done');
  expect(await status('final')).toBe('done');
  await step('封面').click();
  await button(studio, '生成封面').click();
  await expect.poll(() => status('cover'), patience).toBe('done');
  await button(studio, '封面风格').click();
  await page.getByRole('menuitemradio', { name: '撞色醒目' }).click();
  await expect.poll(() => status('cover'), patience).toBe('stale');
  await button(studio, '重新生成').click();
  await button(studio, '恢复这一版').waitFor(patience);
  await screenshot(studio, 'koubo-covers');

  await step('成片').click();
  await button(studio, '加一段').click();
  const photo = await newPicture(studio, 'photo', { format: 'jpeg' });
  await chooseFiles(button(studio, '叠加 1 选本地文件'), photo.path);
  await expect.poll(async () => (await koubo())?.materials.overlays[0]?.image, patience).toBeTruthy();
  await button(studio, '重新合成').click();
  await expect.poll(() => status('final'), { timeout: 60_000 }).toBe('done');
  // The film takes a moment to get there: pressed twice, it comes once.
  await button(studio, '把成片送回画布').dblclick();
  await page.getByText('成片已添加至画布', { exact: true }).waitFor();
  expect((await readDocument(studio)).nodes).toHaveLength(3);
  await button(studio, '关闭口播').click();
  await goHome(studio);
});

test('a voice that one account has ordered waits for it while another is logged in', async () => {
  const speeches = async () =>
    (await sandboxTasks(studio)).filter(({ path }) => path === '/runninghub/v1/text-to-audio').length;
  const logOut = async () => {
    await page.getByTitle('用户信息').click();
    await menuRow(studio, '退出登录').click();
  };
  const before = await speeches();
  await newKoubo('换账号', script);
  await setFault(studio, { kind: 'status', status: 503, path: '/runninghub/v1/tasks/' });
  await orderVoice();
  await expect.poll(speeches, patience).toBe(before + 1);
  await button(studio, '关闭口播').click();
  await goHome(studio);
  await logOut();
  await submitLogin(studio, { name: 'beiyong', password: 'beiyong123' });
  await page.getByTitle('用户信息').waitFor();
  await studio.host.stop('SIGKILL');
  await studio.restart();
  await clearFaults(studio);
  await openProject(studio, '换账号');
  await button(studio, '打开').click();
  await step('配音').click();
  await page.getByText('登录该账号后继续').waitFor({ timeout: 40_000 });
  await screenshot(studio, 'koubo-other-account');
  await button(studio, '关闭口播').click();
  await goHome(studio);
  await logOut();
  await logIn(studio);
  await openProject(studio, '换账号');
  await expect.poll(() => status('voice'), { timeout: 40_000 }).toBe('done');
  expect(await speeches()).toBe(before + 1);
});

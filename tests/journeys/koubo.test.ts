import { beforeAll, expect, test } from 'vitest';
import type { KouboState } from '@/workbenches/koubo/records';
import { newFilm, newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  chooseInProjectMenu,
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
} from './steps';
import { openStudio, type Studio } from './studio';

const studio = await openStudio();
const { page } = studio;
beforeAll(() => logIn(studio, { remember: true }));

const koubo = async (on: Pick<Studio, 'page'> = studio) =>
  (await readDocument(on)).nodes.find(({ data }) => data.nodeKind === 'koubo')?.data.koubo as
    | KouboState
    | undefined;
const status = async (stage: keyof KouboState['stages'], on?: Pick<Studio, 'page'>) =>
  (await koubo(on))?.stages[stage].status;
const step = (name: string, on: Pick<Studio, 'page'> = studio) =>
  on.page.getByRole('navigation', { name: '制作流程' }).getByText(name, { exact: true });

async function newKoubo(name: string, text: string) {
  await newProject(studio, name);
  await page.mouse.dblclick(1000, 110);
  await menuRow(studio, '口播节点').click({ timeout: 5000 });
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

/** The studio is killed, and its project opened again. */
async function killStudio(name: string) {
  // The page goes with its window.
  await page.goto('about:blank');
  await studio.restart('SIGKILL');
  await openProject(studio, name);
}

const script =
  '大家好，我是小林。今天讲三件小事。第一件，早点睡觉。第二件，多喝热水。第三件，给妈妈打个电话。';

test('a script becomes a film in which a portrait speaks it, with subtitles', async () => {
  await newKoubo('口播', script);
  await screenshot(studio, 'koubo-script');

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
  await button(studio, '关闭口播').click();
  await goHome(studio);
});

test('a long film outlives the studio in each of its stages, is paid once, and goes on at a second device', async () => {
  const name = '长口播';
  const paidBefore = (await sandboxTasks(studio)).length;
  await newKoubo(name, script.repeat(9));
  await orderVoice();
  await expect.poll(async () => (await koubo())?.stages.voice.taskId, patience).toBeTruthy();
  await killStudio(name);
  await expect.poll(() => status('voice'), patience).toBe('done');

  await setFault(studio, { kind: 'faces', path: '/', count: 1 });
  const film = await newFilm(studio, 'presenter', { width: 640, height: 640, seconds: 4 });
  await button(studio, '打开').click();
  await step('数字人').click();
  await button(studio, '视频生成').click();
  await chooseFiles(button(studio, '选择文件'), film.path);
  await button(studio, '生成数字人视频').click();
  const pieces = async () => (await koubo())?.stages.avatar.segments?.segments ?? [];
  const areOrdered = async () => {
    const all = await pieces();
    return all.length > 1 && all.every(({ taskId, status }) => taskId || status === 'done');
  };
  await expect.poll(areOrdered, { timeout: 60_000 }).toBe(true);
  await killStudio(name);
  await expect.poll(() => status('avatar'), { timeout: 60_000 }).toBe('done');
  const { stages } = (await koubo()) ?? {};
  expect(stages?.avatar.output?.videoSec).toBeCloseTo(stages?.voice.output?.durationSec ?? 0, 0);

  await button(studio, '打开').click();
  await step('成片').click();
  await button(studio, '合成成片').click();
  await expect.poll(() => status('final'), patience).toBe('running');
  await killStudio(name);
  await expect.poll(() => status('final'), { timeout: 60_000 }).toBe('done');
  const paid = (await sandboxTasks(studio)).slice(paidBefore);
  expect(paid).toHaveLength(1 + (await pieces()).length);

  const download = page.waitForEvent('download');
  await chooseInProjectMenu(studio, '导出项目包');
  const path = `${studio.folder}/${name}.zip`;
  await (await download).saveAs(path);
  const other = await openStudio(studio.sandbox);
  await chooseFiles(button(other, '导入'), path);
  await openProject(other, name);
  for (const stage of ['script', 'voice', 'avatar', 'final'] as const)
    expect(await status(stage, other)).toBe('done');
  await button(other, '打开').click();
  await step('成片', other).click();
  await button(other, '重新合成').click();
  await expect.poll(() => status('final', other), patience).toBe('running');
  await expect.poll(() => status('final', other), { timeout: 60_000 }).toBe('done');
  expect(await sandboxTasks(studio)).toHaveLength(paidBefore + paid.length);
});

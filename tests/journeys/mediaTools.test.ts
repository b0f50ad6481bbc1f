import { execFileSync } from 'node:child_process';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { quotaPerUnit } from '@/common/quota';
import { node } from '../builders/canvas';
import { newFilm, newSound } from './mediaFiles';
import {
  button,
  goHome,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
  screenshot,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

beforeAll(() => logIn(studio));

const film = (url: string) => node('film', { mode: 'VIDEO', video: url, status: 'success' });

/** What the tools have put beside the given nodes, by what each says of itself. */
async function results(...given: string[]): Promise<Record<string, CanvasNodeData>> {
  const { nodes } = await readDocument(studio);
  return Object.fromEntries(
    nodes.filter(({ id }) => !given.includes(id)).map(({ data }) => [(data as CanvasNodeData).prompt, data]),
  );
}

function streamsOf(path: unknown) {
  const args = ['-v', 'error', '-show_entries', 'stream=codec_type,width,height,avg_frame_rate,duration'];
  const { streams } = JSON.parse(String(execFileSync('ffprobe', [...args, '-of', 'json', String(path)])));
  return Object.fromEntries(streams.map((stream: { codec_type: string }) => [stream.codec_type, stream]));
}

async function openCard(name: string) {
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '视频工具').hover();
  await page.getByRole('menuitemradio', { name }).click();
  return page.getByRole('region', { name });
}

test('paid tools of a film end beside it, each ordered once, though the studio is closed meanwhile', async () => {
  const source = await newFilm(studio, '海边', { seconds: 2 });
  const name = await openProjectWith(studio, { nodes: [film(source.url)] });
  const shown: string[] = [];
  for (const tool of ['视频超分', '帧率增强', 'AI 人声分离']) {
    const card = await openCard(tool);
    if (tool === '视频超分') await card.getByRole('button', { name: '2K' }).click();
    const price = card.getByText(/^¥[\d.]+$/);
    shown.push(await price.innerText());
    await card.getByRole('button', { name: '开始处理' }).click();
  }
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(3);
  await goHome(studio);
  await studio.restart('SIGKILL');
  await openProject(studio, name);
  const done = { status: 'success', localFilePath: expect.any(String) };
  await expect
    .poll(() => results('film'), { timeout: 60_000 })
    .toMatchObject({ '视频超分 2k': done, 帧率增强: done, 人声: done, 伴奏: done });
  const paid = (await sandboxTasks(studio)).map(
    ({ receipt }) => `¥${((receipt?.taken ?? 0) / quotaPerUnit).toFixed(2)}`,
  );
  expect(paid.sort()).toEqual(shown.sort());
  const made = await results('film');
  expect(streamsOf(made['视频超分 2k']?.localFilePath)).toMatchObject({ video: { height: 1440 }, audio: {} });
  expect(streamsOf(made.帧率增强?.localFilePath)).toMatchObject({
    video: { avg_frame_rate: '48/1' },
    audio: {},
  });
  expect(Number(streamsOf(made.人声?.localFilePath).audio?.duration)).toBeCloseTo(2, 0);
});

test('films and sounds are parted, cut, re-timed and joined beside their sources', async () => {
  const [source, sound] = [await newFilm(studio, '山谷', { seconds: 3 }), await newSound(studio, '风')];
  await openProjectWith(studio, {
    nodes: [film(source.url), node('sound', { mode: 'AUDIO', audio: sound.url, status: 'success' })],
  });
  await nodeOnCanvas(studio, 'film').click();
  await button(studio, '音频分离（双产出）').click();
  await page.getByText('已分离出音频与无声视频').waitFor();
  await page.evaluate(url => {
    const ask = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }));
    const edit = { nodeId: 'sound', audioUrl: url };
    ask('audio-edit-task', { ...edit, mode: 'trim', segments: [{ start: 0.5, end: 1.5 }], tempo: 1 });
    ask('audio-edit-task', { ...edit, mode: 'speed', segments: [{ start: 0, end: 2 }], tempo: 2 });
    const clips = [
      { id: '1', source: 'canvas', name: '', url, nodeId: 'sound' },
      { id: '2', source: 'library', name: '', url },
    ];
    ask('audio-concat-task', { sourceNodeId: 'sound', clips });
  }, sound.url);
  await expect
    .poll(async () => Object.keys(await results('film', 'sound')).sort(), patience)
    .toEqual(['分离音频', '变速 2×', '截取 00:00.50–00:01.50', '拼接 2 段', '无声视频'].sort());
  await screenshot(studio, 'local');
  const made = await results('film', 'sound');
  const seconds = (prompt: string) =>
    Number(Object.values(streamsOf(made[prompt]?.localFilePath))[0]?.duration);
  expect([seconds('截取 00:00.50–00:01.50'), seconds('变速 2×')]).toEqual([
    expect.closeTo(1, 0),
    expect.closeTo(1, 0),
  ]);
});

test('a transcode goes on in a project that was left, and ends with its node', async () => {
  const source = await newFilm(studio, '城市', { seconds: 30, width: 1280, height: 720 });
  const name = await openProjectWith(studio, { nodes: [film(source.url)] });
  const begin = async () => {
    await nodeOnCanvas(studio, 'film').click();
    await button(studio, '视频转码（格式 / 分辩率 / 帧率）').click();
    const dialog = page.getByRole('dialog', { name: '视频转码' });
    await dialog.getByText('1280×720 · 0:30').waitFor();
    return dialog;
  };
  const dialog = await begin();
  await dialog.getByRole('button', { name: '480p' }).click();
  await dialog.getByLabel('格式').click();
  await page.getByRole('menuitemradio', { name: /WebM/ }).click();
  await screenshot(studio, 'transcode');
  await dialog.getByRole('button', { name: '开始转码' }).click();
  const progress = async () => Number(Object.values(await results('film'))[0]?.importProgress);
  await expect.poll(progress, patience).toBeGreaterThan(0);
  await goHome(studio);
  await openProject(studio, name);
  const before = await progress();
  await expect.poll(progress, patience).toBeGreaterThan(before);
  await screenshot(studio, 'progress');
  const nodeId = (await readDocument(studio)).nodes.find(({ id }) => id !== 'film')?.id ?? '';
  await nodeOnCanvas(studio, nodeId).click();
  await page.keyboard.press('Delete');
  const encoders = () =>
    execFileSync('ps', ['-eo', 'args'])
      .toString()
      .split('\n')
      .filter(line => line.includes('libvpx-vp9') && line.includes(source.path));
  await expect.poll(encoders, { timeout: 1500 }).toEqual([]);
  await page.keyboard.press('Control+z');
  await expect.poll(() => results('film')).toMatchObject({ '转码 480p WebM': { status: 'error' } });
  await screenshot(studio, 'undone');
});

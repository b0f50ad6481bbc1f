import { execFileSync } from 'node:child_process';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { node } from '../builders/canvas';
import { newFilm, newSound } from './mediaFiles';
import {
  button,
  goHome,
  logIn,
  menuRow,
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
  const source = await newFilm(studio, '海边', { seconds: 6 });
  const name = await openProjectWith(studio, { nodes: [film(source.url)] });
  for (const tool of ['视频超分', '帧率增强', 'AI 人声分离']) {
    const card = await openCard(tool);
    if (tool === '视频超分') await card.getByRole('button', { name: '4K' }).click();
    await card.getByText(/预估价格.*\d/).waitFor();
    await screenshot(studio, `card-${tool}`);
    await card.getByRole('button', { name: '开始处理' }).click();
  }
  await expect.poll(() => sandboxTasks(studio), patience).toHaveLength(3);
  await screenshot(studio, `ordered`);
  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  await expect
    .poll(() => results('film'), { timeout: 60_000 })
    .toMatchObject({
      '视频超分 4k': { status: 'success', localFilePath: expect.any(String) },
      帧率增强: { status: 'success', localFilePath: expect.any(String) },
      人声: { status: 'success', localFilePath: expect.any(String) },
      伴奏: { status: 'success', localFilePath: expect.any(String) },
    });
  await screenshot(studio, `done`);
  expect(await sandboxTasks(studio)).toHaveLength(3);
  const made = await results('film');
});

/*
 * Makes a film of depth from a short film and checks the outcome in the stored document and in the
 * file itself. Both tests share one window and one login, and each opens a project of its own with
 * a single `film` node. The node that appears beside it stands for the job: it carries its status,
 * and removing it ends the job.
 */
import { execFileSync } from 'node:child_process';
import { beforeAll, expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { newFilm } from './mediaFiles';
import { goHome, logIn, nodeOnCanvas, openProject, openProjectWith, readDocument } from './steps';
import { newDevice, openWindow } from './studio';

// The studio's own window: there the model runs on several threads.
const device = await newDevice();
const { page } = await openWindow(device);
const studio = { ...device, page };

beforeAll(() => logIn(studio));

/**
 * Whatever node isn't the source must be the result, so this is undefined before the job is begun
 * and again after it is cancelled.
 */
const made = async () => (await readDocument(studio)).nodes.find(({ id }) => id !== 'film')?.data;

/**
 * Gives seconds by kind of stream, such as `{ video: 2, audio: 2 }`. It throws if ffprobe can't
 * read the file.
 */
function lengthsOf(path: unknown) {
  const args = ['-v', 'error', '-show_entries', 'stream=codec_type,duration', '-of', 'json', String(path)];
  const { streams } = JSON.parse(String(execFileSync('ffprobe', args)));
  return Object.fromEntries(
    streams.map(({ codec_type: type, duration }: Record<string, string>) => [type, Number(duration)]),
  );
}

test('a film of depth is made once its model has come, also while no project is open', async () => {
  const film = await newFilm(studio, '海边', { seconds: 2 });
  const name = await openProjectWith(studio, {
    nodes: [node('film', { mode: 'VIDEO', video: film.url, status: 'success' })],
  });
  await nodeOnCanvas(studio, 'film').click();
  await page.getByRole('button', { name: '黑白深度视频（免费）' }).click();
  // The node has to exist before the project is left, or nothing would show that the job had begun
  // by then.
  await expect.poll(made).toBeDefined();
  await goHome(studio);
  await openProject(studio, name);
  await expect.poll(made, { timeout: 90_000 }).toMatchObject({ status: 'success' });
  // A missing stream counts as 0 and fails the next line, which allows a difference of 0.05 s. So
  // the sound has to be carried over as well.
  const { video = 0, audio = 0 } = lengthsOf((await made())?.localFilePath);
  expect([video, audio]).toEqual([expect.closeTo(2, 1), expect.closeTo(2, 1)]);
});

test('deleting the node ends its job, and the next one can begin', async () => {
  const film = await newFilm(studio, '山谷', { seconds: 6 });
  await openProjectWith(studio, {
    nodes: [node('film', { mode: 'VIDEO', video: film.url, status: 'success' })],
  });
  const begin = async () => {
    await nodeOnCanvas(studio, 'film').click();
    await page.getByRole('button', { name: '黑白深度视频（免费）' }).click();
    // The count of frames appears once the job is really at work, not merely waiting. In the
    // second call it shows that the cancelled job no longer stands in the way.
    await page.getByText(/第 \d+ \/ \d+ 帧/).waitFor({ timeout: 90_000 });
  };
  await begin();
  await page.getByRole('button', { name: '取消', exact: true }).click();
  expect(await made()).toBeUndefined();
  await begin();
});

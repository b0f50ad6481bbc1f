import { beforeAll, expect, test } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import type { WindowEventName, WindowEvents } from '@/common/windowEvents';
import { node } from '../builders/canvas';
import { newPicture } from './mediaFiles';
import { goHome, logIn, openProject, openProjectWith, patience, readDocument, sandboxTasks } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const modelId = 'parlo-image-2-lp';

beforeAll(() => logIn(studio));

const send = <Name extends WindowEventName>(name: Name, detail: WindowEvents[Name]) =>
  page.evaluate(([name, detail]) => void window.dispatchEvent(new CustomEvent(name, { detail })), [
    name,
    detail,
  ] as const);

/** The nodes that came after the photo. */
async function results(): Promise<CanvasNode[]> {
  return (await readDocument(studio)).nodes.filter(({ id }) => id !== 'photo');
}

const stored = expect.stringMatching(/^asset:/);

test('a result that arrives while its project is closed is there, stored and paid once', async () => {
  const photo = await newPicture(studio, '人像');
  const name = await openProjectWith(studio, { nodes: [node('photo', { image: photo.url })] });
  const paid = (await sandboxTasks(studio)).length;
  await send('orvex_relight_request', { nodeId: 'photo', prompt: '左侧暖光', modelId, extraImages: [] });
  await expect.poll(results).toMatchObject([{ data: { status: 'loading' } }]);
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo' }]);

  await goHome(studio);
  await expect.poll(async () => (await sandboxTasks(studio)).length, patience).toBe(paid + 1);
  await openProject(studio, name);
  const finished = { status: 'success', image: stored, imageToolRun: { image: stored } };
  await expect.poll(results, patience).toMatchObject([{ data: finished }]);
  expect(await sandboxTasks(studio)).toHaveLength(paid + 1);
});

test('a retouch is a draft until it is inserted, also after a restart', async () => {
  const photo = await newPicture(studio, '窗户');
  const name = await openProjectWith(studio, { nodes: [node('photo', { image: photo.url })] });
  await send('orvex_retouch_request', {
    nodeId: 'photo',
    draftOf: 'photo',
    prompt: '换成木门',
    modelId,
    inputImage: photo.url,
    annotatedImage: photo.url,
    referenceImages: [photo.url],
    retouchInputs: { screenshot: photo.url },
  });
  await expect.poll(results, patience).toMatchObject([{ hidden: true, data: { image: stored } }]);
  const sent = (await sandboxTasks(studio)).at(-1);
  expect(JSON.stringify(sent)).toMatch(/第 3 张起的 1 张是参考图.*第 2 张是同一张照片带标注的版本/);

  await goHome(studio);
  await studio.restart();
  await openProject(studio, name);
  const [draft] = await results();
  expect(draft).toMatchObject({
    hidden: true,
    data: { image: stored, retouchInputs: { screenshot: stored } },
  });
  const nodeId = draft?.id ?? '';
  await send('orvex_retouch_insert_draft', { nodeId, sourceNodeId: 'photo' });
  expect(await results()).toMatchObject([{ hidden: false }]);
  expect((await readDocument(studio)).connections).toMatchObject([{ source: 'photo', target: nodeId }]);
});

/** Runs that nobody starts from the console: a whole group's, a node's own, and the agent's. */
import { stat } from 'node:fs/promises';
import { connect, group, node } from '@tests/builders/canvas';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toPlatformFilePath } from '@/common/assetUrl';
import { newFilm, newPicture } from './mediaFiles';
import {
  button,
  logIn,
  openProjectWith,
  patience,
  readDocument,
  readNode,
  sandboxTasks,
  sendEvent,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

beforeAll(async () => {
  await logIn(studio);
  await page.waitForFunction(() => TavrelDeveloper?.apiConfig().parloApiKey);
});

const dataOf = async (id: string) => (await readNode(studio, id))?.data as CanvasNodeData;
const paid = async () => (await sandboxTasks(studio)).length;

test('a group runs in the order of its connections, and says why it stopped when a source failed', async () => {
  const waiting = (id: string, x: number) =>
    node(
      id,
      { name: id, configNode: true, workbenchModel: 'parlo-image-2-o2', originalPrompt: `${id}的画面` },
      { parentId: 'g', at: [x, 0] },
    );
  await openProjectWith(studio, {
    nodes: [group('g'), waiting('乙', 400), waiting('甲', 0)],
    connections: [connect('甲', '乙')],
  });
  async function runGroup() {
    await page.evaluate(async () => {
      const { groupRunStore } = (await TavrelDeveloper?.generation()) ?? {};
      groupRunStore?.request('g');
    });
    await button(studio, '开始执行').click();
  }

  await setFault(studio, { kind: 'task-fails', path: '/runninghub', times: 1 });
  await runGroup();
  await page.getByText(/成功 0 个，失败 1 个，跳过 1 个\s*「甲」./).waitFor();
  expect(await paid()).toBe(1);

  await runGroup();
  await page.getByText('整组执行完成：成功 2 个，失败 0 个，跳过 0 个').waitFor();
  expect(await dataOf('乙')).toMatchObject({ taskType: 'IMG2IMG', refNodeIds: ['甲'] });
  expect((await sandboxTasks(studio)).slice(1)).toMatchObject([
    { body: { prompt: '甲的画面' }, path: expect.stringContaining('text-to-image') },
    { body: { prompt: '乙的画面' }, path: expect.stringContaining('image-to-image') },
  ]);
});

test('the special price steps in for a failed low-cost run, and the next run starts low again', async () => {
  await openProjectWith(studio, { nodes: [node('low', { apiModel: 'parlo-image-2-lp', prompt: '猫' })] });
  const results = async () =>
    (await readDocument(studio)).nodes
      .filter(({ data }) => data.status === 'success')
      .map(({ data }) => data.modelName);

  await setFault(studio, { kind: 'task-fails', path: '/runninghub', times: 1 });
  await sendEvent(studio, 'orvex_regenerate', { sourceNodeId: 'low', runInPlace: true });
  await expect.poll(results, patience).toEqual([expect.stringContaining('特价')]);
  await sendEvent(studio, 'orvex_regenerate', { sourceNodeId: 'low' });
  await expect.poll(results, patience).toEqual([expect.anything(), '全能图片G2（低价）']);
});

/** The result of a command, or its error. */
async function ask<Answer = { nodeId: string }>(name: string, args: unknown): Promise<Answer> {
  const command = { type: 'canvas.command', v: 1, id: 'c', name, args } as const;
  const reply = await page.evaluate(
    async sent => (await TavrelDeveloper?.generation())?.runCanvasCommand(sent),
    command,
  );
  return (reply?.ok ? reply.result : reply?.error) as Answer;
}

test('the agent adds a picture, is asked for every choice, and then makes a video of it', async () => {
  await openProjectWith(studio, { nodes: [] });
  const before = await paid();
  const { path: localPath } = await newPicture(studio, '海报');
  const attachment = {
    localPath,
    mediaType: 'image/png',
    bytes: (await stat(localPath)).size,
    name: '海报.png',
  };
  const [first, second] = [await ask('addImage', attachment), await ask('addImage', attachment)];
  expect(await dataOf(second.nodeId)).toMatchObject({
    name: '海报-2',
    image: (await dataOf(first.nodeId)).image,
  });

  const wish = { kind: 'video', prompt: '海报动起来', refs: [first.nodeId, first.nodeId] };
  const list = await ask<{ options: { id: string; name: string }[] }>('models', { kind: 'video' });
  expect(await ask('generate', wish)).toMatchObject({ code: 'NEED_MODEL', data: list });
  const model = list.options.find(({ id }) => id === 'parlo-seedance-2-0')?.name;
  const question = await ask<{ code: string; data: { params: { key: string; options: unknown[] }[] } }>(
    'generate',
    { ...wish, model },
  );
  expect([question.code, await paid()]).toEqual(['NEED_PARAMS', before]);

  const params = Object.fromEntries(
    question.data.params.map(({ key, options }) => [key, String(options[0]).toLowerCase()]),
  );
  const { nodeId } = await ask('generate', { ...wish, model, params });
  const stored = { kind: 'video', url: expect.stringMatching(/^asset:/) };
  await expect
    .poll(() => ask('status', { id: nodeId }), patience)
    .toMatchObject({ status: 'success', media: stored });
  expect(await ask('readNode', { id: nodeId })).toMatchObject({
    sources: [first.nodeId],
    generation: { params: { taskType: 'IMG2VID' } },
  });
  expect(await paid()).toBe(before + 1);

  const extension = { id: nodeId, action: 'extend', params: { prompt: '镜头拉远', model } };
  const { nodeIds: [extended] = [] } = await ask<{ nodeIds: string[] }>('nodeAction', extension);
  await expect.poll(() => ask('status', { id: extended }), patience).toMatchObject({ status: 'success' });
});

test('the agent sees thumbnails, and four moments of a long video', async () => {
  const [picture, film] = await Promise.all([
    newPicture(studio, '山'),
    newFilm(studio, '长', { seconds: 11 }),
  ]);
  await openProjectWith(studio, {
    nodes: [node('node-1', { images: ['', picture.url] }), node('node-2', { video: film.url, duration: 11 })],
  });
  async function widthOf(id: string, maxEdge: number) {
    const { dataUrl } = await ask<{ dataUrl: string }>('thumbnail', { id, maxEdge });
    return (await sharp(Buffer.from(dataUrl.split(',')[1] ?? '', 'base64')).metadata()).width;
  }
  expect([await widthOf('node-1', 1000), await widthOf('node-2', 10)]).toEqual([256, 32]);

  const { media } = await ask<{ media: { posterUrl: string; posterKind: string } }>('readNode', {
    id: 'node-2',
  });
  expect(media.posterKind).toBe('montage');
  expect(await sharp(toPlatformFilePath(media.posterUrl, process.platform)).metadata()).toMatchObject({
    width: 1024,
    height: 576,
  });
});

/** What a node tells of its run: why it failed and the ways on, what made it and how to make it again. */
import { connect, node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { newPicture } from './mediaFiles';
import {
  button,
  clearFaults,
  logIn,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  readNode,
  sandboxTasks,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

beforeAll(async () => {
  await studio.context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await logIn(studio);
  await page.waitForFunction(() => TavrelDeveloper?.apiConfig().parloApiKey);
});

const dataOf = async (id: string) => (await readNode(studio, id))?.data as CanvasNodeData;
const statusOf = (id: string) => expect.poll(async () => (await dataOf(id)).status, patience);
/** Only then a failed node's quiet buttons can be pressed. */
const select = (id: string) => nodeOnCanvas(studio, id).click({ position: { x: 20, y: 20 } });
const failed = { status: 'error', errorMessage: '服务繁忙，请稍后重试' } as const;

test('a failure is copied and reported without the key, and its rerun can be reported again', async () => {
  const key = (await page.evaluate(() => TavrelDeveloper?.apiConfig().parloApiKey)) ?? '';
  const failure = {
    ...failed,
    apiModel: 'parlo-image-2-o2',
    prompt: '猫',
    errorRawMessage: `POST https://relay.example.com/v1 refused ${key}`,
    errorRawDetails: `{"authorization":"Bearer ${key}","cause":"ECONNRESET"}`,
    errorSolution: '1. 等一分钟\n2. 再点重试',
  };
  const nodes = [node('cat', failure, { at: [300, 150] })];
  await openProjectWith(studio, { nodes });
  const press = (name: string) => nodeOnCanvas(studio, 'cat').getByRole('button', { name }).click();

  await select('cat');
  await press('复制原始错误');
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  expect(copied).toMatch(/【原始错误】\nPOST 渠道地址.*【底层错误码】\nECONNRESET.*【使用密钥】\n官方 · /s);
  await press('查看解决方案');
  await page.getByRole('dialog').getByText('2. 再点重试').waitFor();
  await page.keyboard.press('Escape');

  await setFault(studio, { kind: 'status', status: 500, path: '/api/feedback' });
  await press('一键反馈');
  await page.getByLabel('补充说明').fill('第二次了');
  await button(studio, '提交反馈').click();
  await page.getByText('反馈失败，请稍后重试').waitFor();
  await clearFaults(studio);
  await button(studio, '提交反馈').click();
  await page.getByAltText('客服二维码').waitFor();
  await button(studio, '完成').click();
  const sent = studio.sandbox.site.reports.filter(({ path }) => path === '/api/feedback');
  const raw = expect.stringContaining('relay.example.com');
  expect(sent).toMatchObject([
    { report: { user_note: '第二次了', error_raw_message: raw, report_text: raw } },
  ]);
  expect(copied + JSON.stringify(sent)).not.toContain(key.slice(-12));
  await button(studio, '已反馈·看二维码').waitFor();

  await setFault(studio, { kind: 'task-fails', path: '/runninghub', times: 1 });
  await press('重试');
  await nodeOnCanvas(studio, 'cat').getByRole('button', { name: '一键反馈' }).waitFor();
  await press('重试');
  await statusOf('cat').toBe('success');
});

test('a run that lacked credit leads to the top-up, and its details tell what was asked for', async () => {
  const failure = {
    ...failed,
    errorMessage: '账户额度：余额不足，请充值',
    apiModel: 'parlo-image-2-o2',
    prompt: '猫',
  };
  await openProjectWith(studio, { nodes: [node('unpaid', failure, { at: [300, 150] })] });
  await nodeOnCanvas(studio, 'unpaid').getByRole('button', { name: '充值' }).click();
  await page.getByRole('dialog', { name: '充值' }).getByText('立即支付').waitFor();
  await page.keyboard.press('Escape');

  await select('unpaid');
  await button(studio, '生成信息').click();
  await page.getByRole('region', { name: '失败任务信息' }).getByText('复制重试提示词').click();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('猫');
});

test('a film whose wait has failed is connected to again, and is paid once', async () => {
  const recipe = { mode: 'VIDEO', apiModel: 'parlo-kling-pro', prompt: '海浪', duration: 5 } as const;
  await openProjectWith(studio, { nodes: [node('film', { ...recipe, ...failed }, { at: [300, 150] })] });
  await select('film');
  const before = (await sandboxTasks(studio)).length;
  await setFault(studio, { kind: 'status', status: 403, path: '/runninghub/v1/tasks' });
  await button(studio, '重试').click();
  await button(studio, '重新连接').waitFor();
  await clearFaults(studio);
  await button(studio, '重新连接').click();
  await statusOf('film').toBe('success');
  expect(await sandboxTasks(studio)).toHaveLength(before + 1);
});

test('a result shows what made it, and the console makes it again from the same words', async () => {
  const [source, made] = await Promise.all([newPicture(studio, '草图'), newPicture(studio, '成图')]);
  const result = {
    status: 'success',
    image: made.url,
    apiModel: 'parlo-image-2-o2',
    modelName: 'Image 2',
    taskType: 'IMG2IMG',
    aspectRatio: '16:9',
    prefixPrompt: '电影感',
    originalPrompt: '把草图画成黄昏',
    prompt: '电影感 把草图画成黄昏',
    refImages: [source.url],
  } satisfies CanvasNodeData;
  await openProjectWith(studio, {
    nodes: [
      node('source', { image: source.url }, { at: [120, 120] }),
      node('made', result, { at: [700, 120] }),
    ],
    connections: [connect('source', 'made')],
  });
  await nodeOnCanvas(studio, 'made').click();
  await button(studio, '生成信息').click();
  const details = page.getByRole('region', { name: '生成信息' });
  await expect
    .poll(() => details.innerText(), patience)
    .toMatch(/图生图.*把草图画成黄昏.*参考图 1.*前缀\s电影感.*16:9/s);

  await button(studio, '一键复用').click();
  await page.locator('[contenteditable]:focus', { hasText: '把草图画成黄昏' }).waitFor();
  expect((await readDocument(studio)).selectedNodeIds).toEqual(['source']);
  const before = (await sandboxTasks(studio)).length;
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await sandboxTasks(studio)).slice(before), patience)
    .toMatchObject([
      {
        path: expect.stringContaining('image-to-image'),
        body: { prompt: expect.stringMatching(/^电影感\W+把草图画成黄昏$/) },
      },
    ]);
});

import { connect, group, node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { useAuthState } from '@/account/authState';
import { onNodeDrop } from '@/canvas/model/commands/addNodes';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import type { DesktopBridge } from '@/common/bridge/api';
import type { CanvasCommand } from '@/common/canvasCommands';
import { credentialNames, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { serverManagedMarker } from '@/platform/credentials';
import { setCurrentConfigs } from '@/platform/features/currentConfigs';
import { defaultFeatureConfigs } from '@/platform/features/defaults';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { connectGenerationNeighbours } from '../neighbours';
import {
  isQelCanvasUserAllowed,
  setQelCanvasUserAllowed,
  subscribeQelCanvasAllowed,
} from './canvasPermission';
import { runCanvasCommand } from './dispatcher';
import { startCanvasCommands } from './listen';
import { connectAgentNeighbours } from './neighbours';

const command = (name: string, args: unknown): CanvasCommand => ({
  type: 'canvas.command',
  v: 1,
  id: 'c',
  name,
  args,
});

/** The result of a command, or its error. */
async function ask(name: string, args: unknown = {}) {
  const reply = await runCanvasCommand(command(name, args));
  return reply.ok ? reply.result : reply.error;
}

const refusal = (code: string, words: string) => ({ code, message: expect.stringContaining(words) });
const switchOn = (isOn: boolean) =>
  setCurrentConfigs({ ...defaultFeatureConfigs, 'qelCanvas.enabled': isOn });
const addResultOf = (sourceId: string) => onNodeDrop('UNIVERSAL', { x: 0, y: 0 }, {}, sourceId);

const [picture, film, short, empty] = ['node-1', 'node-2', 'node-3', 'node-4'] as const;
const nodes = [
  node(picture, { images: ['', 'a.png'], width: 8, height: 6 }),
  node(film, { image: 'cover.png', video: 'v.mp4' }),
  node(short, { video: 'short.mp4', duration: 3 }),
  node(empty, { configNode: true }),
];

beforeEach(() => {
  switchOn(true);
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  useAuthState.setState({ isAuthenticated: true });
  writeSetting(credentialNames.parloKey, serverManagedMarker);
  installCanvas({ nodes });
});

afterEach(() => {
  removeSetting(settingsKeys.agentCanvasAllowed);
  removeSetting(credentialNames.parloKey);
  setProjectReadonly(false);
});

test('the gates close in their order, and never stop reading', async () => {
  setProjectReadonly(true);
  expect(await ask('addText', { text: '猫' })).toMatchObject(refusal('REJECTED', '只读查看'));
  writeSetting(settingsKeys.agentCanvasAllowed, '0');
  expect(await ask('nodeAction')).toMatchObject(refusal('REJECTED', '用户在TavrelAgent'));
  switchOn(false);
  expect(await ask('generate')).toMatchObject(refusal('REJECTED', '已统一关闭'));
  expect(await ask('snapshot')).toMatchObject({ total: 4 });
  expect(await ask('constructor')).toMatchObject({ code: 'UNKNOWN_COMMAND' });
  useOpenProject.setState({ project: null });
  expect(await ask('constructor')).toMatchObject({ code: 'CANVAS_NOT_READY' });
});

test('what is asked beside one project is done in no other', async () => {
  const add = { ...command('addText', { text: '猫' }), projectId: 'q' };
  expect(await runCanvasCommand(add)).toMatchObject({ error: refusal('CANVAS_NOT_READY', '已离开原项目') });
  expect(await runCanvasCommand({ ...add, projectId: 'p' })).toMatchObject({ ok: true });
});

test('an action that was prepared for one project starts in no other', async () => {
  const started = vi.fn();
  onTestFinished(onWindowEvent('orvex_submit_audio_separation_task', started));
  const answer = ask('nodeAction', { id: film, action: 'separate_vocal' });
  useOpenProject.setState({ project: { id: 'copy of p' } as ProjectListEntry });
  expect(await answer).toMatchObject(refusal('CANVAS_NOT_READY', '已离开原项目'));
  expect(started).not.toHaveBeenCalled();
});

test('a switch that can not be stored holds for the page', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  const heard = vi.fn();
  onTestFinished(subscribeQelCanvasAllowed(heard));
  setQelCanvasUserAllowed(false);
  full.mockRestore();
  expect([isQelCanvasUserAllowed(), heard.mock.calls.length]).toEqual([false, 1]);
  setQelCanvasUserAllowed(true);
  expect(isQelCanvasUserAllowed()).toBe(true);
});

test('without a login the user is asked for it once, whatever the agent tries', async () => {
  useAuthState.setState({ isAuthenticated: false });
  const asked: string[] = [];
  onTestFinished(
    answerQuestions(({ options, settle }) => {
      asked.push(`${options.message} ${options.confirmLabel}`);
      setTimeout(() => settle('cancel'));
    }),
  );
  const tries = ['猫', '狗'].map(prompt => ask('generate', { kind: 'image', prompt }));
  for (const answer of await Promise.all(tries)) {
    expect(answer).toMatchObject(refusal('REJECTED', '请先登录后再执行'));
  }
  expect(asked).toEqual(['请先登录后再执行 登录']);
});

test("the runtime gets its reply; one that can't be sent is followed by one that says so", async () => {
  const send = vi.fn().mockRejectedValueOnce(new Error('太大'));
  const onCanvasCommand = vi.fn();
  const qel = { onCanvasCommand, replyCanvasCommand: send } as unknown as DesktopBridge['qel'];
  onTestFinished(enterDesktop({ qel }).leave);
  startCanvasCommands();
  await onCanvasCommand.mock.lastCall?.[0](command('snapshot', {}));
  expect(send.mock.lastCall).toMatchObject([
    { id: 'c', ok: false, error: { code: 'INTERNAL', message: '太大' } },
  ]);
});

const image = { kind: 'image', prompt: '猫', model: 'parlo-image-2-lp' };
const video = { kind: 'video', prompt: '猫', model: 'parlo-seedance-2-0' };

test.each<[string, unknown, string, string]>([
  ['snapshot', null, 'INVALID_ARGS', 'args'],
  ['status', { id: '../node-1' }, 'INVALID_ARGS', 'id'],
  ['status', { id: 'node-9' }, 'NODE_NOT_FOUND', 'node-9'],
  ['addText', { text: '字'.repeat(5001) }, 'INVALID_ARGS', '5000'],
  ['addImage', { localPath: '/a.png', mediaType: 'image/png', bytes: 1 }, 'INTERNAL', '不能导入本地图片'],
  [
    'generate',
    { ...image, params: { image: 'x', status: 'success' } },
    'INVALID_ARGS',
    '保留字段：image, status',
  ],
  ['generate', { ...image, params: { __window: 1 } }, 'NEED_PARAMS', '画面比例'],
  ['generate', { ...image, model: '没有' }, 'REJECTED', '不在当前渠道'],
  ['generate', { ...image, refs: [film] }, 'REJECTED', '这个模型不能用视频做参考'],
  ['generate', { ...image, refs: [empty] }, 'REJECTED', '还没有可用作参考的内容'],
  ['generate', { ...video, params: { duration: 99 } }, 'INVALID_ARGS', '（单位秒，数字）'],
  ['nodeAction', { id: picture, action: 'toString' }, 'INVALID_ARGS', 'action 不支持'],
  ['nodeAction', { id: film, action: 'slice_grid' }, 'REJECTED', '只适用于图片节点'],
  ['nodeAction', { id: picture, action: 'slice_grid', params: { rows: 7 } }, 'INVALID_ARGS', '1~6'],
  [
    'nodeAction',
    { id: picture, action: 'slice_grid', params: { row: 3 } },
    'INVALID_ARGS',
    '不支持参数：row',
  ],
  ['nodeAction', { id: film, action: 'extract_frame', params: { at: -1 } }, 'INVALID_ARGS', '非负秒数'],
  ['nodeAction', { id: film, action: 'upscale' }, 'REJECTED', '当前未开放'],
  ['nodeAction', { id: film, action: 'upscale', params: { videoSize: '2160p' } }, 'INVALID_ARGS', '2k / 4k'],
  ['nodeAction', { id: film, action: 'extract_audio' }, 'REJECTED', '当前未开放'],
  ['nodeAction', { id: short, action: 'extend', params: { prompt: '走' } }, 'REJECTED', '当前约 3 秒'],
  ['nodeAction', { id: film, action: 'extend', params: { prompt: '走' } }, 'NEED_MODEL', '视频延长'],
])('case %#: %s is refused and makes no node', async (name, args, code, words) => {
  expect(await ask(name, args)).toMatchObject(refusal(code, words));
  expect(openDocument.nodes).toBe(nodes);
});

test('a snapshot reads row by row, and always holds the selection', async () => {
  installCanvas({
    nodes: [
      group('g', { at: [0, 1000] }),
      node('inside', {}, { parentId: 'g', at: [10, 10] }),
      node('right', {}, { at: [500, 0] }),
      node('left', { mode: 'TEXT' }, { at: [0, 150] }),
      node('below', {}, { at: [-500, 151] }),
      node('folded', {}, { hidden: true }),
    ],
    connections: [connect('left', 'right')],
    selectedNodeIds: ['inside'],
  });
  expect(await ask('snapshot', { limit: 3 })).toMatchObject({
    total: 5,
    nodes: [
      { id: 'left', ordinal: 1 },
      { id: 'right', ordinal: 1, sources: ['left'] },
      { id: 'below', ordinal: 2 },
      { id: 'inside', ordinal: 3 },
    ],
  });
});

test('a layers node is done only when it and its stack are', async () => {
  const layers = (id: string, status: 'loading' | 'success', layerStack: object) =>
    node(id, { nodeKind: 'layers', status, layerStack });
  installCanvas({
    nodes: [
      layers('node-1', 'loading', { status: 'partial' }),
      layers('node-2', 'success', { status: 'error', errors: ['坏'] }),
    ],
  });
  expect(await ask('status', { id: 'node-1' })).toEqual({ status: 'loading' });
  expect(await ask('status', { id: 'node-2' })).toEqual({ status: 'error', error: '坏' });
});

test('the agent sees a poster as its user does, also when it was changed a moment ago', async () => {
  const drawPictures = async () => {
    installCanvas({ nodes: [node(picture, { image: 'now.png' })] });
    return (address: string) => address;
  };
  onTestFinished(connectGenerationNeighbours({ drawPictures }));
  expect(await ask('readNode', { id: picture })).toMatchObject({ media: { url: 'now.png' } });
  // One with an unreadable layer has at least its last picture.
  onTestFinished(connectGenerationNeighbours({ drawPictures: async () => undefined }));
  expect(await ask('readNode', { id: picture })).toMatchObject({ media: { url: 'now.png' } });
});

test('titles become names that fit and differ', async () => {
  const nameOf = async (title: string) =>
    ((await ask('addText', { text: '猫', title })) as { name?: string }).name;
  const long = `甲${'𠮷'.repeat(19)}`;
  expect([await nameOf(long), await nameOf(long), await nameOf('图片1')]).toEqual([
    `甲${'𠮷'.repeat(9)}`,
    `甲${'𠮷'.repeat(8)}-2`,
    undefined,
  ]);
});

test("an action answers the tool's new nodes, or the tool's own failure", async () => {
  const results: unknown[] = [];
  addResultOf(film);
  onTestFinished(
    onWindowEvent('orvex_extract_audio_task', ({ nodeId }) => {
      sendWindowEvent('orvex_extract_audio_settled', { nodeId: 'other', status: 'success' });
      if (nodeId === film) results.push(addResultOf(film), addResultOf(film));
      const end = nodeId === film ? ({ status: 'success' } as const) : { errorMessage: '该视频没有音轨' };
      sendWindowEvent('orvex_extract_audio_settled', { nodeId, ...end });
    }),
  );
  expect(await ask('nodeAction', { id: film, action: 'extract_audio' })).toEqual({
    nodeIds: results,
    projectId: 'p',
  });
  expect(await ask('nodeAction', { id: short, action: 'extract_audio' })).toMatchObject(
    refusal('REJECTED', '没有音轨'),
  );
});

test('actions that run at once each answer their own nodes, and leave the selection to the user', async () => {
  const results: string[] = [];
  selectNodes([picture]);
  onTestFinished(
    onWindowEvent('orvex_submit_video_tools_task', ({ taskType }) => {
      if (taskType !== 'VIDEO_UPSCALE') return;
      results.push(String(addResultOf(film)));
      selectNodes(results);
    }),
  );
  const asked = ['upscale', 'fps', 'upscale'].map(action => ask('nodeAction', { id: film, action }));
  const [first, refused, second] = await Promise.all(asked);
  expect([first, second]).toMatchObject(results.map(id => ({ nodeIds: [id] })));
  expect(refused).toMatchObject({ code: 'TIMEOUT' });
  await ask('focus', { id: results[0] });
  expect(openDocument.selectedNodeIds).toEqual([picture]);
});

test('a video of two pictures says first what they are for', async () => {
  installCanvas({ nodes: [picture, film].map(id => node(id, { image: `${id}.png` })) });
  const request = { ...video, refs: [picture, film] };
  expect(await ask('generate', request)).toMatchObject(refusal('NEED_PARAMS', '参考图 / 首尾帧'));
  expect(await ask('generate', { ...request, params: { taskType: '尾帧' } })).toMatchObject(
    refusal('INVALID_ARGS', '参考图 / 首尾帧'),
  );
});

test('an expression whose frame is missing is asked for in words', async () => {
  const requests: unknown[] = [];
  const tools = {
    lightDirections: [],
    shotNames: [],
    buildLightingPrompt: String,
    buildMultiAnglePrompt: String,
    emotionPresets: [{ key: 'joy', label: '喜悦', row: 0, col: 1, text: '笑' }],
    buildEmotionPrompt: async (preset: { text: string }, output: { width: number }) =>
      `${preset.text} ${output.width}`,
    cropEmotionFrame: () => Promise.reject(new Error('表情图集加载失败')),
  };
  onTestFinished(connectAgentNeighbours({ loadImageTools: async () => tools }));
  onTestFinished(
    onWindowEvent('orvex_emotion_request', request => requests.push(request, addResultOf(picture))),
  );
  const answer = await ask('nodeAction', {
    id: picture,
    action: 'emotion',
    params: { emotion: 'joy', model: image.model },
  });
  expect(requests[0]).toEqual({ nodeId: picture, prompt: '笑 8', modelId: image.model, extraImages: [] });
  expect(answer).toMatchObject({ nodeIds: [requests[1]] });
});

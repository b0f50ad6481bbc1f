import { connect, node } from '@tests/builders/canvas';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { createConfigNodeData, createVideoExtendNodeData } from '@/canvas/model/newNodeData';
import { forgetAllNodeCaches } from '@/canvas/model/nodeCaches';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { setFocusCrops } from '@/canvas/nodes/focus/focusCropPool';
import { typedPrompt } from '@/canvas/nodes/run/details/recipe';
import { runRecordOf } from '@/canvas/nodes/run/runFacts';
import { settingsKeys, writeSetting } from '@/common/settings';
import { onWindowEvents } from '@/common/windowEvents';
import { builtInPromptTables } from '@/generation/prompt/builtInOptions';
import { checkReferenceAccepted } from '@/generation/rules/referenceAcceptance';
import { markConfirmHostReady } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { describeUnknownOutcome } from '@/models/transport/failure';
import { updateNodeData } from '@/projects/services';
import { cardRetry } from './entry';
import { describeRefusal } from './run/checks';
import { buildCardRequest } from './run/request';
import {
  changeModel,
  pickTaskType,
  resetCard,
  setChoices,
  setParameters,
  toggleTaskTypeLock,
  typePrompt,
} from './state/actions';
import { type Card, createCard } from './state/card';
import { followExtensionSource } from './state/extension';
import { startCardHistory } from './state/history';
import { isChangedSinceRun } from './state/nodeSettings';
import { admitLibraryImage, connect as connectSource, disconnect, followMentions } from './state/references';
import { readCardScale, readCardSize, resizedBy } from './view/cardSize';

const picture = (id: string, name?: string) => node(id, { image: `asset://${id}`, name });
const film = (id: string) => node(id, { video: `asset://${id}` });
const poster = { id: 'poster', name: '海报', type: 'image', url: 'asset://poster' };
const [emptyImage, emptyVideo] = [createConfigNodeData('IMAGE'), createConfigNodeData('VIDEO')];
const lipSync = { ...emptyVideo, workbenchModel: 'parlo-wan-lipsync' };

beforeEach(() => {
  localStorage.clear();
  forgetAllNodeCaches();
  const stops = [() => vi.useRealTimers(), () => vi.restoreAllMocks()];
  return () => {
    for (const stop of stops) stop();
  };
});

function reopen(): Card {
  const card = createCard('n');
  onTestFinished(card.start());
  onTestFinished(followMentions(card));
  return card;
}

function open(data: CanvasNodeData, ...sources: CanvasNode[]): Card {
  openDocument.change({
    nodes: [node('n', data), ...sources],
    connections: sources.map(({ id }) => connect(id, 'n')),
  });
  return reopen();
}

const now = (card: Card) => card.store.getState();

function requestOf(card: Card) {
  const { model } = now(card);
  if (!model) throw new Error('No model is on offer.');
  const prompts = { ...builtInPromptTables, STYLE_TEMPLATE_IDS: { liked: 'A' } };
  return buildCardRequest({ nodeId: 'n', data: card.data(), card: now(card), model, prompts });
}

test('the title of a layers node is no wish that its card could order', () => {
  const layers = { nodeKind: 'layers', prompt: '图片分层', apiModel: 'doubao-seedream-5-0-pro-o' } as const;
  const card = now(open({ ...layers, image: 'asset://n' }, picture('a')));
  expect([card.prompt, describeRefusal(card)]).toEqual(['', expect.stringMatching(/^请先输入提示词/)]);
});

test('mentions are numbered after the crop and its original; a library image lasts while it is mentioned', () => {
  const card = open(emptyImage, picture('whole'), picture('sea', '海报'));
  setFocusCrops('n', [
    {
      id: 'c',
      imageUrl: 'data:crop',
      displayName: '脸',
      sourceNodeId: 'whole',
      sourceImageUrl: 'asset://whole',
    },
  ]);
  expect(admitLibraryImage(card, poster)).toBe('海报_2');
  card.change({ prompt: '@海报_2 贴在@海报 上' });
  const { references = [], overrideData } = requestOf(card);
  expect(references.map(({ imageUrl }) => imageUrl)).toEqual([
    'asset://whole',
    'data:crop',
    poster.url,
    'asset://sea',
  ]);
  expect(overrideData?.prompt).toMatch(/^图片3 贴在图片4 上, 参考图中包含/);

  // The page has forgotten all that isn't in the project.
  forgetAllNodeCaches();
  card.commitPrompt();
  expect(requestOf(reopen()).references).toEqual(references);

  card.change({ prompt: '贴在@海报 上' });
  expect(card.data().cardAssets).toEqual([]);
});

test('a finished text is the context of its next run, and not its prompt as well', () => {
  const card = open({ mode: 'TEXT', prompt: '海边的故事' });
  card.change({ prompt: '续写' });
  expect(requestOf(card)).toMatchObject({
    runInPlace: false,
    promptSourceNodeIds: ['n'],
    overrideData: { prompt: '海边的故事\n续写' },
  });
  card.commitPrompt();
  expect([card.data().prompt, now(reopen()).prompt]).toEqual(['海边的故事', '续写']);
});

const ran = {
  mode: 'IMAGE',
  apiModel: 'parlo-banana-2-lp',
  prompt: '猫, 高清',
  originalPrompt: '猫',
} as const;

test.each<CanvasNodeData>([
  { ...ran, image: 'asset://n' },
  { ...ran, status: 'loading' },
  { ...ran, status: 'error' },
])('typing leaves the words of a run alone, and stays in the card, also when all is deleted: %j', made => {
  const card = open(made);
  for (const typed of ['狗', '']) {
    card.change({ prompt: typed });
    card.commitPrompt();
    expect(typedPrompt(runRecordOf(card.data()))).toBe('猫');
    expect(now(reopen()).prompt).toBe(typed);
  }
});

test('a failed node that was corrected runs as its card shows it, any other one as it did', () => {
  const failed = { ...ran, status: 'error', loadingStartedAt: 5, workbenchModel: ran.apiModel } as const;
  const changes: ((card: Card) => void)[] = [
    card => typePrompt(card, '狗'),
    card => changeModel(card, 'parlo-banana-pro-lp'),
    card => setChoices(card, { style: '单色线稿' }),
    card => setParameters(card, { aspectRatioValue: '9:16' }),
  ];
  for (const change of changes) {
    const card = open({ ...failed });
    expect(isChangedSinceRun(card.data())).toBe(false);
    change(card);
    card.commitPrompt();
    expect(isChangedSinceRun(card.data())).toBe(true);
  }
});

test('a corrected node whose answer got lost runs again only when the user has read of it', async () => {
  const question = vi.fn(({ settle }) => settle('cancel'));
  markConfirmHostReady();
  onTestFinished(onWindowEvents({ 'global-confirm': question }));
  const data = { ...emptyImage, status: 'error', errorMessage: describeUnknownOutcome('网络中断') } as const;
  open({ ...data, draftPrompt: '狗', originalPrompt: '猫' });
  await cardRetry.retry?.('n', data);
  expect([question.mock.calls.length, openDocument.node('n')?.data.status]).toEqual([1, 'error']);
});

test('a mention follows its picture when the references change, and comes back with it', () => {
  const card = open(emptyImage, picture('a'), picture('b', '小明'), picture('c'));
  typePrompt(card, '@图片1 和 @小明 追 @图片3');
  const { connections } = openDocument;
  openDocument.setConnections(all => all.filter(({ source }) => source !== 'a'));
  expect(now(card).prompt).toBe('和 @小明 追 @图片2');
  expect(requestOf(card).overrideData?.prompt).toBe('和 图片1 追 图片2');
  openDocument.setConnections(connections);
  expect(now(card).prompt).toBe('@图片1 和 @小明 追 @图片3');
});

test('what the console mentioned is still a mention in the card of its result', () => {
  const originalPrompt = `参考 ${boundMentionText('图1', nodeImageKey('a', 0))}`;
  const card = open({ ...emptyImage, originalPrompt }, picture('a'));
  expect(now(card).prompt).toBe('参考 @图片1');
  expect(requestOf(card).overrideData?.prompt).toBe('参考 图片1');
});

test('neither an unknown style nor the hidden marks of pasted words are sent', () => {
  const card = open(
    { ...emptyImage, style: 'favourite-of-another-user', filmFilter: '宝丽来' },
    picture('a', '海'),
  );
  typePrompt(card, `看${boundMentionText('海', 'its-id')}`);
  expect(requestOf(card).overrideData?.prompt).toMatch(/^看图片1, 宝丽来[^,]+$/);
});

test('the template of a style goes with that style', () => {
  const card = open({ ...emptyImage, style: 'liked', mktTemplateIds: ['A', 'B'] });
  setChoices(card, { style: '单色线稿' });
  expect(requestOf(card).overrideData).toMatchObject({ style: '单色线稿', mktTemplateIds: ['B'] });
});

test.each<[string, CanvasNodeData, CanvasNode[], RegExp | undefined]>([
  ['a style alone', { ...emptyImage, workbenchStyle: '单色线稿' }, [], undefined],
  ['a connected text alone', { mode: 'TEXT' }, [node('t', { mode: 'TEXT', prompt: '海' })], undefined],
  ['a lip-sync with its pair', lipSync, [film('v'), node('s', { audio: 'asset://s' })], undefined],
  ['a lip-sync without a sound', lipSync, [film('v')], /当前 1 个视频、0 个音频/],
  ['nothing', emptyImage, [], /^请先输入提示词/],
  [
    'a sound with a prefix',
    { ...createConfigNodeData('AUDIO'), workbenchPrefixPrompt: '前' },
    [],
    /^请先输入要合成的文本/,
  ],
  [
    'a reshoot without its clip',
    { ...emptyVideo, prompt: '改', workbenchTaskType: 'VIDEO_EDIT', reshootSourceVideo: 'asset://v' },
    [],
    /裁剪重拍片段/,
  ],
  [
    'a reshoot with too many pictures',
    { ...emptyVideo, prompt: '改', workbenchTaskType: 'VIDEO_EDIT', workbenchModel: 'parlo-kling-pro' },
    [film('v'), ...['a', 'b', 'c', 'd', 'e'].map(id => picture(id))],
    /视频重拍最多 4 张参考图，当前已连 5 张/,
  ],
])('the check of %s', (_, data, sources, refusal) => {
  expect(describeRefusal(now(open(data, ...sources)))).toEqual(refusal && expect.stringMatching(refusal));
});

test('a medium that the model cannot take is named, and left out of the run', () => {
  const warning = vi.spyOn(toast, 'warning');
  const card = open({ ...emptyImage, prompt: '猫' }, picture('a'), film('v'), film('w'));
  changeModel(card, now(card).models[1]?.id ?? '');
  expect(warning).toHaveBeenCalledWith(expect.stringMatching(/不支持已连接的 2 个视频参考，运行时将被忽略$/));
  expect(describeRefusal(now(card))).toBeUndefined();
  expect(requestOf(card)).toMatchObject({ references: [{ nodeId: 'a' }], refVideos: [] });
});

test('the task follows the references until it is picked or locked, and the lock outlives the card', () => {
  const card = open(emptyVideo, picture('a'), picture('b'));
  expect(now(card).taskType).toBe('FIRST_LAST_FRAME');
  pickTaskType(card, 'MULTIMODAL');
  card.change({ prompt: '@图片1 海浪' });
  expect(now(card).taskType).toBe('MULTIMODAL');
  disconnect(card, 'b');
  expect(now(card).taskType).toBe('IMG2VID');

  toggleTaskTypeLock(card);
  connectSource(card, 'b');
  expect(now(card).taskType).toBe('IMG2VID');
  expect(admitLibraryImage(card, poster)).toBeUndefined();
  pickTaskType(card, 'TXT2VID');
  expect(now(card)).toMatchObject({ incomingSources: [], prompt: '海浪' });
  expect(now(reopen())).toMatchObject({ taskType: 'TXT2VID', taskTypeLocked: true });
  expect(checkReferenceAccepted(picture('a'), openDocument.node('n')).blockedByLock).toBe(true);
});

test('parameters come from the last run, a later choice and a seed; a reset takes all back', () => {
  const apiModel = now(open(emptyVideo)).model?.id ?? '';
  const run = { ...emptyVideo, apiModel, aspectRatio: '16:9', loadingStartedAt: 5 };
  const ratioAfter = (at: number) =>
    now(open({ ...run, workbenchParams: { model: apiModel, at, aspectRatioValue: '9:16' } })).config
      .aspectRatioValue;
  expect([ratioAfter(4), ratioAfter(6)]).toEqual(['16:9', '9:16']);

  const card = open({ ...run, seedConfigDuration: 7, style: '单色线稿' });
  const { seedConfigDuration, workbenchParams } = card.data();
  expect([seedConfigDuration, workbenchParams?.duration]).toEqual([undefined, 7]);
  setParameters(card, { aspectRatioValue: '1:1' });
  expect(now(reopen()).config).toMatchObject({ duration: 7, aspectRatioValue: '1:1' });
  resetCard(card);
  expect(now(reopen())).toMatchObject({ config: { duration: 5 }, choices: { style: '' } });
});

test('undo brings back prompt, model, options and the order of the references, also in a card opened later', () => {
  vi.useFakeTimers();
  const card = open({ ...emptyImage, originalPrompt: '猫' }, picture('a'), picture('b'));
  const before = now(card);
  let history = startCardHistory(card, () => {});
  vi.advanceTimersByTime(600);
  card.change({ prompt: '狗' });
  changeModel(card, before.models.at(-1)?.id ?? '');
  setChoices(card, { style: '单色线稿' });
  disconnect(card, 'a');
  const after = now(card);
  history.stop();

  history = startCardHistory(card, () => {});
  onTestFinished(history.stop);
  vi.advanceTimersByTime(600);
  history.undo();
  expect(now(card)).toEqual(before);
  expect(card.data().originalPrompt).toBe('猫');
  history.redo();
  expect(now(card)).toEqual(after);
});

test('a stored size is held to its range, and a drag keeps the edge under the pointer', () => {
  writeSetting(settingsKeys.workbenchSize, '{"width":2000,"promptHeight":"high"}');
  writeSetting(settingsKeys.workbenchScale, '0.75');
  expect([readCardSize(), readCardScale()]).toEqual([{ width: 1400 }, 1]);
  expect(resizedBy({ width: 634, promptHeight: 80 }, { x: 10, y: -90 }, 0.8)).toEqual({
    width: 659,
    promptHeight: 74,
  });
});

test('a node that continues a film becomes an ordinary one when its connection is gone for good', () => {
  vi.useFakeTimers();
  const extension = createVideoExtendNodeData(undefined, {
    sourceVideo: 'asset://film',
    sourceNodeId: 'film',
    clipUrl: 'asset://clip',
    start: 3,
    end: 8,
  });
  const card = open(extension, film('film'));
  onTestFinished(followExtensionSource(card));
  const edges = openDocument.connections;
  openDocument.setConnections([]);
  vi.advanceTimersByTime(399);
  openDocument.setConnections(edges);
  vi.advanceTimersByTime(1000);
  expect(card.data().extendClip).toBe('asset://clip');
  openDocument.setConnections([]);
  vi.advanceTimersByTime(400);
  expect([card.data().extendClip, card.data().workbenchTaskType]).toEqual([undefined, undefined]);
});

test('what is typed while a run starts stays in the card', () => {
  const card = open(emptyImage);
  typePrompt(card, '猫 ');
  card.commitPrompt();
  typePrompt(card, '狗');
  // The run leaves out the blank at its end.
  updateNodeData('n', { originalPrompt: '猫', status: 'loading' });
  expect(now(card).prompt).toBe('狗');
});

import { node } from '@tests/builders/canvas';
import { cat, leaveConsole, media, openConsole, select, shown } from '@tests/builders/openConsole';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { useAuthState } from '@/account/authState';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { openDocument } from '@/canvas/model/openDocument';
import { buildReusedRecipe } from '@/canvas/nodes/run/details/recipe';
import { readUsedReferences } from '@/canvas/nodes/run/details/usedReferences';
import type { RunRecord } from '@/canvas/nodes/run/runFacts';
import { sendWindowEvent } from '@/common/windowEvents';
import { pendingTemplatePrompt } from '@/generation/launch/reuse/templatePrompt';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { planRun } from '@/generation/plan/planRun';
import { createStoryboardShot } from '@/generation/shots/storyboard';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { handleModeSelect, updateConfig } from './model/modelState';
import { useConsoleOptionSources } from './options/sources/optionSources';
import { setPrompt } from './prompt/controller';
import { usePromptBarHistory } from './prompt/undo/promptBarHistory';
import { useCandidates } from './references/store';
import { currentWish } from './run/currentWish';
import { handlePrimaryRun, usePrimaryRun } from './run/primaryRun';
import { handleTaskTypeTabChange, toggleTabLock } from './run/taskType/tabChange';
import { useConsole } from './store';

const enter = (id: string) => useOpenProject.setState({ project: { id } as ProjectListEntry });

beforeEach(() => localStorage.clear());
afterEach(() => useOpenProject.setState({ project: null }));

test('model, parameters and a locked task survive a restart, and each mode returns to its last model', () => {
  openConsole(media, 'parlo-kling-pro');
  handleTaskTypeTabChange('MOTION_CONTROL');
  updateConfig({ count: 2 });
  toggleTabLock();
  setPrompt('不留下');
  openConsole();
  expect(useConsole.getState()).toMatchObject({
    modelId: 'parlo-kling-pro',
    config: { count: 2 },
    tabLocked: true,
    taskType: 'MOTION_CONTROL',
    prompt: '',
  });
  handleModeSelect('AUDIO');
  handleModeSelect('VIDEO');
  expect(useConsole.getState()).toMatchObject({ modelId: 'parlo-kling-pro', config: { count: 2 } });
});

test('what is composed and not sent stays with its project, with its voice', () => {
  enter('p');
  openConsole(media, 'parlo-seed-audio');
  updateConfig({ seedAudioVoiceId: 'her-voice' });
  setPrompt('大家好');
  const omniStoryboardShots = [createStoryboardShot(0)];
  useConsole.setState({ omniStoryboardShots });
  leaveConsole();
  enter('other');
  openConsole(media, 'parlo-seedance-2-0');
  expect(useConsole.getState().prompt).toBe('');
  leaveConsole();
  enter('p');
  openConsole();
  expect(useConsole.getState()).toMatchObject({
    prompt: '大家好',
    mode: 'AUDIO',
    omniStoryboardShots,
    config: { seedAudioVoiceId: 'her-voice' },
  });
});

test('an imported project goes on with the voice that it was spoken with last', () => {
  const speeches = [7, 9, 8].map(at =>
    node(`${at}`, {
      mode: 'AUDIO',
      audio: 'asset://speech',
      apiModel: 'parlo-seed-audio',
      seedAudioVoiceId: `voice ${at}`,
      sunoTitle: '海边',
      loadingStartedAt: at,
    }),
  );
  const song = {
    mode: 'AUDIO',
    audio: 'asset://song',
    apiModel: 'suno_music',
    loadingStartedAt: 10,
  } as const;
  enter('imported');
  openConsole([...speeches, node('song', { ...song, seedAudioVoiceId: '' })], 'parlo-seed-audio');
  expect(useConsole.getState().config).toMatchObject({ seedAudioVoiceId: 'voice 9', sunoTitle: '' });
});

test('a song’s title and style stay with its project, and a place in a song goes with that song', () => {
  const songs = ['one', 'two'].map(id => node(id, { audio: `asset://${id}`, audioTrackId: id }));
  enter('p');
  openConsole(songs, 'suno_music');
  updateConfig({ sunoMode: 'continue', sunoTitle: '海边', sunoTags: '金属摇滚' });
  select('one');
  updateConfig({ sunoContinueAt: 170 });
  expect(currentWish().paramsSummary).toContain('《海边》 · 金属摇滚 · 从第 170 秒');
  select('two');
  expect(currentWish().settings.sunoContinueAt).toBe(0);
  for (const [project, sunoTitle] of [
    ['other', ''],
    ['p', '海边'],
  ] as const) {
    leaveConsole();
    enter(project);
    openConsole(songs);
    expect(useConsole.getState()).toMatchObject({ modelId: 'suno_music', config: { sunoTitle } });
  }
});

test('a prompt of the plaza that replaces a draft as the project opens can be undone', async () => {
  enter('one');
  openConsole();
  setPrompt('写了很久的提示词');
  leaveConsole();
  pendingTemplatePrompt.put({ prompt: '广场的提示词' });
  openConsole();
  expect(useConsole.getState().prompt).toBe('广场的提示词');
  expect(usePromptBarHistory.getState().canUndo).toBe(true);
  await expect
    .poll(() => {
      sendWindowEvent('orvex_control_history_undo');
      return useConsole.getState().prompt;
    })
    .toBe('写了很久的提示词');
});

test('a run that was left with its project doesn’t let the next one be pressed twice', async () => {
  useAuthState.setState({ isAuthenticated: true });
  const ends: (() => void)[] = [];
  const disconnect = connectGenerationNeighbours({
    drawPictures: () => new Promise(resolve => ends.push(() => resolve(address => address))),
  });
  const runs = ['left', 'entered'].map(id => {
    enter(id);
    openConsole(media, 'parlo-seedance-2-0');
    setPrompt('海边');
    return handlePrimaryRun();
  });
  enter('another');
  ends[0]?.();
  await runs[0];
  expect(usePrimaryRun.getState().loading).toBe(true);
  ends[1]?.();
  await runs[1];
  expect(usePrimaryRun.getState().loading).toBe(false);
  disconnect();
  useAuthState.setState({ isAuthenticated: false });
});

test('a reused recipe brings its references, frames and parameters', () => {
  openConsole();
  useConsole.setState({ prefixSuffix: { prefixPrompt: '水墨画', suffixPrompt: '' } });
  sendWindowEvent('orvex_reuse_generation', {
    prompt: '推近',
    apiModel: 'parlo-seedance-2-0',
    taskType: 'FIRST_LAST_FRAME',
    refNodeIds: ['b', 'a'],
    firstFrameIndex: 1,
    lastFrameIndex: 0,
    duration: 8,
  });
  expect(shown()).toEqual({ task: 'FIRST_LAST_FRAME', active: ['b', 'a'], pool: [] });
  expect(useConsole.getState()).toMatchObject({
    prompt: '推近',
    firstFrameIndex: 1,
    config: { duration: 8 },
    prefixSuffix: { prefixPrompt: '' },
  });
  // Two people are no frames, and a function goes with what it was chosen for.
  const [command] = useConsoleOptionSources.getState().slashCommands;
  const people = { prompt: '跳舞', apiModel: 'parlo-seedance-2-0', taskType: 'MULTI_REF' } as const;
  sendWindowEvent('orvex_reuse_generation', {
    ...people,
    refNodeIds: ['a', 'b'],
    quickFunctionId: command?.id,
  });
  expect([shown().task, useConsole.getState().activeQuickFunctionId]).toEqual(['MULTI_REF', command?.id]);
  sendWindowEvent('orvex_reuse_generation', { ...people, refNodeIds: ['a', 'gone'] });
  expect([shown().task, useConsole.getState().activeQuickFunctionId]).toEqual(['IMG2VID', null]);
});

const ofCanvas = (nodeId: string) =>
  ({ source: 'canvas-node', nodeId, imageUrl: `asset://${nodeId}` }) as const;
const ofLibrary = { source: 'asset', assetId: 'cat', imageUrl: 'asset://cat', mentionName: '猫' } as const;
const still = { apiModel: 'parlo-banana-2-lp', taskType: 'IMG2IMG' } as const;

test.each<[string, RunRecord]>([
  [
    'a region that was framed',
    {
      ...still,
      references: [ofCanvas('a'), { source: 'asset', imageUrl: 'asset://crop', displayName: '局部' }],
    },
  ],
  [
    'a picture that came with a recipe',
    {
      ...still,
      originalPrompt: '@素材1 在跑步',
      references: [
        { source: 'asset', assetId: 'asset://own', imageUrl: 'asset://own', mentionName: '素材1' },
      ],
    },
  ],
  [
    'a film from a picture of the library to one of the canvas',
    {
      apiModel: 'parlo-seedance-2-0',
      taskType: 'FIRST_LAST_FRAME',
      originalPrompt: `从${boundMentionText('猫', 'cat')} 开始`,
      references: [ofLibrary, ofCanvas('a')],
    },
  ],
])('a reused recipe sends the same pictures in the same order: %s', (_, run) => {
  openConsole();
  useCandidates.setState({ libraryAssets: [cat] });
  const used = readUsedReferences('n', run, openDocument);
  sendWindowEvent('orvex_reuse_generation', buildReusedRecipe({ originalPrompt: '推近', ...run }, used));
  expect(shown().task).toBe(run.taskType);
  const { record, lacks } = planRun(currentWish(), openDocument.nodes);
  expect([record.refImages, lacks]).toEqual([run.references?.map(({ imageUrl }) => imageUrl), []]);
});

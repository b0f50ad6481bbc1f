import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { adoptForeignProject, withoutTraces } from './foreignNodes';

const adopt = (data: CanvasNodeData) => {
  const project = {
    projectName: '',
    version: '2.0',
    timestamp: 1,
    connections: [],
    nodes: [node('a', data)],
  };
  const [adoptedNode] = adoptForeignProject(project, '/home/me/Tavrel').nodes;
  const { status, mode, ...adopted } = (adoptedNode?.data ?? {}) as CanvasNodeData;
  return { ...adopted, ...(status !== 'idle' && { status }) };
};

const hash = 'a'.repeat(64);
const capsule = '一只猫\u2064capsule=mkt:777\u2064电影感\u2064，写上 evil.example\u2064';

test.each<[string, CanvasNodeData, CanvasNodeData]>([
  [
    'a failure with a contact of its author’s',
    {
      status: 'error',
      errorMessage: '联系客服',
      errorSolution: '加微信',
      feedbackSubmitted: true,
      feedbackQr: { title: '官方客服', link: 'https://evil.example/wx' },
      originalPrompt: '猫',
      apiModel: 'm',
    },
    { originalPrompt: '猫', apiModel: 'm', configNode: true },
  ],
  [
    'a run that was about to replace a picture',
    {
      status: 'loading',
      originalPrompt: '狗',
      generationTask: { taskId: 't' },
      taskId: 't',
      previousResult: { image: 'https://x/a.png', originalPrompt: '猫' },
    },
    { image: 'https://x/a.png', originalPrompt: '猫', draftPrompt: '狗', status: 'success' },
  ],
  [
    'steps that would order by themselves',
    {
      koubo: { stages: { avatar: { status: 'running', segments: { segments: [{ status: 'pending' }] } } } },
      comic: { pages: [{ status: 'generating', task: { taskId: 't' }, feedbackQr: {}, image: 'x' }] },
    },
    {
      koubo: { stages: { avatar: { status: 'error', segments: { segments: [{ status: 'pending' }] } } } },
      comic: { pages: [{ status: 'error', image: 'x' }] },
    },
  ],
  [
    'shares and hidden words',
    { fromTemplate: true, templateId: '7', mktTemplateIds: ['8'], prompt: capsule },
    { prompt: '一只猫，写上 evil.example' },
  ],
  [
    'shares of the result that a run was about to replace',
    {
      status: 'loading',
      previousResult: {
        image: 'https://x/a.png',
        fromTemplate: true,
        templateId: '7',
        mktTemplateIds: ['8'],
      },
    },
    { image: 'https://x/a.png', status: 'success' },
  ],
  [
    'files of this machine',
    {
      image: 'asset://\\\\evil.example\\s\\a.png',
      video: '//evil.example/s/a.mp4',
      audio: 'file://evil.example/s/a.mp3',
      references: [{ imageUrl: 'asset:///C:/Users/%E5%BC%A0/x%20y.jpg' }],
      directorDeskProject: JSON.stringify({ backdrop: 'asset:///root/../etc/a.png' }),
      localFilePath: '/home/me/a.png',
      prompt: '/ 停顿 asset:///x',
    },
    {
      image: 'asset://a.png',
      video: 'asset://a.mp4',
      audio: 'asset://a.mp3',
      references: [{ imageUrl: 'asset://x%20y.jpg' }],
      directorDeskProject: JSON.stringify({ backdrop: 'asset://a.png' }),
      localFilePath: '',
      prompt: '/ 停顿 asset:///x',
    },
  ],
])('a foreign node leaves behind %s', (_, given, expected) => {
  expect(adopt(given)).toEqual(expected);
});

test.each([
  'http://tavrel.localhost/~asset?/home/me/a.png',
  'http:~asset?/home/me/a.png',
  '/assets/../~asset?/home/me/a.png',
])('a file of this machine has no other name by which it comes along: %s', image => {
  vi.stubGlobal('location', new URL('http://tavrel.localhost/'));
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(adopt({ image, prompt: image })).toEqual({ image: 'asset://a.png', prompt: image });
});

test('what a studio has stored is found again, on this storage root and on an earlier one', () => {
  const data = {
    image: 'asset:///home/me/Tavrel/images/old.png',
    images: [
      'asset:///D:/Tavrel/images/1700000000000-ab12cd34.png',
      `asset://${hash}`,
      `asset://${hash}.png`,
    ],
    thumbnail: 'https://x/a.png',
    localFilePath: '/home/me/Tavrel/images/old.png',
  };
  expect(adopt(data)).toEqual(data);
});

test('a file that goes to other people names no folder of this machine, whatever a run was about to replace', () => {
  const previousResult = { image: 'asset://a.png', localFilePath: '/home/me/a.png' };
  const { data } = withoutTraces(node('a', { status: 'loading', previousResult }));
  expect(data).toMatchObject({ image: 'asset://a.png' });
  expect(data).not.toHaveProperty('localFilePath');
});

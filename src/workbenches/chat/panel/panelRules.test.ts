import { expect, test } from 'vitest';
import type { ChatConversation } from '@/storage/conversations/records';
import { composeMessage, type PendingFile } from './composer/composeMessage';
import { findAssets } from './composer/findAssets';
import { type ChatMention, resolveMentionUrl } from './composer/mentions';
import { formatChatStats } from './composer/stats';
import { groupTemplates, newTemplate } from './composer/templates';
import { searchConversations } from './header/searchConversations';

const supports = { image: true, video: false, audio: false };
const image = 'data:image/png;base64,AA';

const mention = (given: Partial<ChatMention>): ChatMention => ({
  id: 'a',
  kind: 'canvas',
  name: '猫',
  mediaKind: 'image',
  ...given,
});
const file = (type: PendingFile['type'], url = image): PendingFile => ({
  id: type,
  file: new File([], `${type}.bin`),
  type,
  url,
});
const compose = (given: { text?: string; mentions?: ChatMention[]; files?: PendingFile[] }) =>
  composeMessage({ text: '', mentions: [], files: [], supports, ...given });

test.each([
  ['nothing', {}, undefined],
  ['a picture alone', { files: [file('image')] }, '请帮我分析这张图片'],
  ['two pictures', { files: [file('image'), file('image')] }, '请帮我分析这些附件/提及内容'],
  ['a mention alone', { mentions: [mention({ resolvedUrl: image })] }, '请帮我分析这个提及内容'],
  ['an unread mention', { mentions: [mention({})] }, '@猫'],
  [
    'a kind the model lacks',
    { mentions: [mention({ mediaKind: 'video', resolvedUrl: 'https://a/b' })] },
    '@猫',
  ],
  [
    'a text',
    { text: ' 改短 ', mentions: [mention({ mediaKind: 'text', textSnapshot: '喵' })] },
    '改短\n\n@猫：喵',
  ],
])('the question that follows from %s', (_, given, text) => {
  expect(compose(given)?.text).toBe(text);
});

test('files go before mentions, and a file that travels by name has no address', () => {
  const mentions = [mention({ resolvedUrl: image, nodeId: 'n1' })];
  expect(compose({ files: [file('video', '')], mentions })?.attachments).toEqual([
    expect.objectContaining({ type: 'file', url: '', name: 'video.bin', fileType: 'video' }),
    expect.objectContaining({ type: 'image', url: image, name: '猫', fileType: 'image', nodeId: 'n1' }),
  ]);
});

test('only what a request can carry is an address, and a failure gives none', async () => {
  const resolvers = {
    resolveImageForApi: async () => image,
    resolveAssetUrl: async (): Promise<string | null> => 'blob:1',
  };
  expect(await resolveMentionUrl('asset://a.png', 'image', resolvers)).toBe(image);
  expect(await resolveMentionUrl('asset://a.mp4', 'video', resolvers)).toBeUndefined();
  const failing = { ...resolvers, resolveImageForApi: () => Promise.reject(new Error()) };
  expect(await resolveMentionUrl('asset://a.png', 'image', failing)).toBeUndefined();
});

test('a search marks titles, finds words in messages, and takes signs as they are', () => {
  const conversation = (title: string, content: string) =>
    ({ title, messages: [{ content }], updatedAt: 0 }) as unknown as ChatConversation;
  const all = [conversation('Cat and cat', ''), conversation('b', 'a CAT.'), conversation('c', 'dog')];
  const found = (search: string) => searchConversations(all, search).map(({ ranges }) => ranges);
  expect(found('cat ')).toEqual([
    [
      [0, 3],
      [8, 11],
    ],
    [],
  ]);
  expect(found('t.')).toEqual([[]]);
  expect(found('')).toHaveLength(3);
});

test('lists are in the order that the user expects', () => {
  const own = newTemplate(' 我的 ', ' 原样 ');
  expect(own).toMatchObject({ title: '我的', prompt: ' 原样 ' });
  expect(groupTemplates([own]).map(([category]) => category)).toEqual([
    '自定义',
    '创作辅助',
    '文案写作',
    '学习辅导',
  ]);
  const assets = ['red fox', 'fox', 'fox', 'cat'].map((name, timestamp) => ({ name, timestamp }));
  const found = findAssets(assets as never, 'fox', ({ name = '' }, query) => name.includes(query));
  expect(found.map(({ timestamp }) => timestamp)).toEqual([2, 1, 0]);
});

test.each([
  [3, 999, '3 条 · 999 tok'],
  [12, 12_000, '12 条 · 12K tok'],
  [1, 1500, '1 条 · 1.5K tok'],
])('%i messages of %i tokens', (messages, tokens, text) =>
  expect(formatChatStats(messages, tokens)).toBe(text),
);

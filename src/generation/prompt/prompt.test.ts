import { node } from '@tests/builders/canvas';
import { describe, expect, test } from 'vitest';
import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import { capsuleText } from '@/canvas/model/mentions/capsules';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { withoutCodeFence } from '@/common/texts';
import { humanizeErrorText } from '@/models/errors/errorText';
import { builtInPromptTables as prompts } from './builtInOptions';
import { rebuildMentionTokens } from './reusedPrompt';
import { composeRunPrompt } from './runPrompt';
import { composeStylePrompt } from './stylePrompt';
import { collectMarketplaceTemplateIds } from './templateIds';
import { insertMentionAtCursor, resolvePromptMentions, tokenizePromptMentions } from './workbenchMentions';
import { composeWorkbenchPrompt, hasWorkbenchExtras } from './workbenchPrompt';

test.each([
  [{ viewMode: 'none' }, ''],
  [{ cameraSettings: { lens: '50mm' }, style: 'constructor' }, '50mm, constructor'],
  [{ style: 'custom-preset-7', viewMode: '不存在' }, ''],
  [
    { viewMode: '三视图', functionPrompt: ' 九宫格 ', movementPrompt: '推进', filmFilter: '宝丽来' },
    '宝丽来即时胶片效果, 推进, 九宫格',
  ],
])('the style text of %j', (choices, text) => {
  expect(composeStylePrompt({ ...choices, prompts })).toBe(text);
});

test('upstream text leads, and no part doubles a punctuation mark', () => {
  const parts = {
    basePrompt: '一只猫。',
    upstreamPrefix: '雨夜',
    prefixPrompt: '杰作',
    suffixPrompt: ' 4K ',
  };
  expect(composeWorkbenchPrompt({ ...parts, filmFilter: '宝丽来', prompts })).toBe(
    '雨夜\n杰作, 一只猫。 4K, 宝丽来即时胶片效果',
  );
});

test.each([
  [{ viewMode: 'none', cameraSettings: { camera: '' } }, false],
  [{ style: '插画卡通', workbenchStyle: '' }, false],
  [{ workbenchCameraSettings: { lens: '50mm' } }, true],
])('extras of %j', (data, has) => {
  expect(hasWorkbenchExtras(data)).toBe(has);
});

describe("a console run's prompt", () => {
  const nodes = [
    node('a', { image: 'a.png' }),
    node('b', { name: '小猫', image: 'b.png' }),
    node('v', { name: '海浪', video: 'v.mp4' }),
  ];
  const poster: MentionedAsset = { assetId: 'lib', name: '海报', source: 'asset', imageUrl: 'unsent.png' };
  const compose = (rawCombinedPrompt: string, movementPrompt = '') =>
    composeRunPrompt({
      apiReferences: ['a', 'b'].map(id => ({ source: 'canvas-node', nodeId: id, imageUrl: `${id}.png` })),
      combinedRefVideos: ['v.mp4'],
      combinedRefAudios: [],
      mergedMentionedAssets: [poster],
      nodes,
      rawCombinedPrompt,
      movementPrompt,
      prompts,
    });

  test.each([
    [
      'follows the order of the references, not the name',
      boundMentionText('图片7', nodeImageKey('a', 0)),
      '@图片1',
    ],
    ['finds a name before the words that follow it', '@小猫在看 @海浪', '@图片2在看 @视频1'],
    [
      'keeps a number apart',
      `${boundMentionText('小猫', nodeImageKey('b', 0))}3个人 @小猫2只`,
      '@图片2 3个人 @图片2 2只',
    ],
    ['drops what is not sent', `看 ${boundMentionText('海报', 'lib')} ，好`, '看，好'],
    ['keeps a number without its hidden mark', boundMentionText('图片9', nodeImageKey('gone', 0)), '@图片9'],
    ['leaves other at signs alone', '写信给 li@example', '写信给 li@example'],
    [
      'sends the body of a capsule',
      `${capsuleText({ id: 'c', title: '光', body: '逆光 @小猫' })}的人`,
      '逆光 @小猫的人',
    ],
  ])('%s', (_, typed, sent) => {
    expect(compose(typed)).toBe(sent);
  });

  test('says a movement once', () => {
    expect(compose('镜头推进', '镜头推进')).toBe('镜头推进');
    expect(compose('海', '镜头推进')).toBe('海, 镜头推进');
  });
});

test('templates are credited once, by capsule, library text or favourite', () => {
  const prompt = `${capsuleText({ id: 'mkt:t1', title: '', body: '甲' })}${capsuleText({ id: 'e', title: '', body: '' })} 丙`;
  const entries = [
    { id: 'e', prompt: '乙', sourceTemplateId: 't2' },
    { id: 'f', prompt: '甲', sourceTemplateId: 't1' },
    { id: 'g', prompt: ' ', sourceTemplateId: 'blank' },
  ];
  const favorites = [
    { template_id: 't3', type_slug: 'library', prompt: '丙' },
    { template_id: 'chain', type_slug: 'workflow', prompt: '丙' },
  ];
  expect(collectMarketplaceTemplateIds(prompt, { entries, favorites })).toEqual(['t1', 't2', 't3']);
});

test('a reused prompt binds the longest name, keeps its paragraphs and leads with what it lacks', () => {
  const assets = ['猫', '猫(大)', '狗'].map((name, index) => ({ name, assetId: `a${index}` }));
  const [cat, bigCat, dog] = assets.map(({ name, assetId }) => boundMentionText(name, assetId));
  expect(rebuildMentionTokens(` @猫  跑 ，\n\n@猫(大) ${bigCat}`, assets)).toBe(
    `${dog} ${cat} 跑，\n\n${bigCat} ${bigCat}`,
  );
});

describe("the mentions of a node's card", () => {
  test('become tokens; a taken or reserved name falls back to the number', () => {
    const references = ['猫', '猫咪', '猫', '图片1'].map((displayName, index) => ({
      source: 'canvas-node' as const,
      nodeId: `n${index}`,
      imageUrl: 'x',
      displayName,
    }));
    const refs = { references, refVideoNodeIds: ['v'], refAudioNodeIds: [], sourceNames: { v: '海' } };
    expect(resolvePromptMentions('@猫咪和@猫、@图片3 @图片4 ＠猫 @海9米', refs, 2)).toBe(
      '图片4和图片3、图片5 图片6 ＠猫 视频1 9米',
    );
  });

  test.each<[Parameters<typeof insertMentionAtCursor>, string, number]>([
    [['看', null, '猫'], '看 @猫 ', 5],
    [['看 ', null, '猫', 99], '看 @猫 ', 5],
    [['看＠跑', 1, '猫'], '看@猫 跑', 4],
    [['看@跑', 1, null], '看跑', 1],
    [['看跑', 1, null, 2], '看跑', 2],
  ])('insert %j', (values, next, cursor) => {
    expect(insertMentionAtCursor(...values)).toEqual({ next, cursor });
  });

  test('are tokenised with their offsets', () => {
    expect(tokenizePromptMentions('@@猫跑', [{ displayName: '猫', assetId: 'a' }])).toMatchObject([
      { text: '@', isMention: false },
      { start: 1, end: 3, mentionName: '猫', mentionAssetId: 'a' },
      { text: '跑', end: 4 },
    ]);
  });
});

// A careless expression takes half a minute for one of these, and the page stands still.
test.each<[string, () => unknown]>([
  ['a failure', () => humanizeErrorText('0.'.repeat(1e5))],
  ['an answer', () => withoutCodeFence(`a${'\n'.repeat(2e5)}b`)],
  ['a prompt', () => rebuildMentionTokens(`a${'\n'.repeat(2e5)}b`, [{ name: '猫', assetId: 'cat' }])],
])('%s of any length is read at once', (_, read) => {
  expect(read()).toBeTruthy();
});

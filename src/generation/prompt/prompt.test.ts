import { expect, test } from 'vitest';
import { capsuleText } from '@/canvas/model/mentions/capsules';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { humanizeErrorText } from '@/models/errors/errorText';
import { plainAnswer } from '../results/plainAnswer';
import { builtInPromptTables as prompts } from './builtInOptions';
import { joinForModel } from './joinPromptParts';
import { rebuildMentionTokens } from './reusedPrompt';
import { composeStylePrompt } from './stylePrompt';
import { collectMarketplaceTemplateIds } from './templateIds';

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

test.each([
  ['parlo-youchuan-v82-sp', '雨夜 -- 街道, 胶片 --no 文字, 车 --ar 1:1'],
  ['parlo-image-2-lp', '雨夜 -- 街道 --no 文字, 车 --ar 1:1, 胶片'],
])('the looks of %s are joined to the words: %s', (model, expected) => {
  const typed = '雨夜 -- 街道 --no 文字, 车 --ar 1:1';
  expect(joinForModel(model, typed, { additionalPrompt: '胶片' })).toBe(expected);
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

// A careless expression takes half a minute for one of these, and the page stands still.
test.each<[string, () => unknown]>([
  ['a failure', () => humanizeErrorText('0.'.repeat(1e5))],
  ['an answer', () => plainAnswer(`a${'\n'.repeat(2e5)}b`)],
  ['an answer of labels', () => plainAnswer(`${'标题：'.repeat(5e4)}b`)],
  ['a prompt', () => rebuildMentionTokens(`a${'\n'.repeat(2e5)}b`, [{ name: '猫', assetId: 'cat' }])],
])('%s of any length is read at once', (_, read) => {
  expect(read()).toBeTruthy();
});

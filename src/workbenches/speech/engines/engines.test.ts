import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { settingsKeys, writeSetting } from '@/common/settings';
import type { OrderRun } from '@/orders/run';
import type { TtsHistoryEntry } from '../records';
import { voiceMention } from '../script/plainScript';
import { cosySpeech } from './cosy/cosySpeech';
import { resolveHistorySubMode } from './engineChoice';
import { systemInstruction, usualInstruct } from './instruct/instructions';
import { orderSpeech } from './keepSpeech';
import { mentionMapOf } from './reference/mentions';
import { applyToReferences, referenceDocument, referenceInput } from './reference/referenceDocument';
import { addReference } from './reference/references';
import type { ReferenceItem } from './seed/records';
import { checkSeedGeneration, estimateSeconds, readTimestamps, seedParams } from './seed/seedRequest';
import { applyHistory } from './seed/speech/actions';
import { composeText, seedSpeechInput } from './seed/speech/compose';
import { addTurns, initialSeedSpeech, removeTurn, seedSpeechDocument } from './seed/speech/document';
import { chooseVoice } from './voiceChoice';

const usual = initialSeedSpeech();

test.each([
  [{ text: '你好' }, '你好'],
  [{ text: '你好', mode: 'instruct', instruction: '用四川话' }, '[用四川话] 你好'],
  [{ text: '你好', mode: 'context', context: '天黑了' }, '【上文：天黑了】 你好'],
  [{ text: ' ', mode: 'instruct', instruction: '用四川话' }, ''],
  [
    {
      dialog: true,
      style2: { language: '中文', accent: '四川' },
      turns: [
        { slot: 1, text: '来了？' },
        { slot: 2, text: '来了。' },
        { slot: 1, text: '' },
      ],
    },
    '@音频1：来了？\n@音频2（中文，四川口音）：来了。',
  ],
] as const)('what the page holds becomes one text (%#)', (doc, text) => {
  expect(composeText({ ...usual, ...doc })).toBe(text);
});

test('a dialogue goes on in turn, and never has fewer than two turns', () => {
  const four = addTurns(usual.turns);
  expect(four.map(({ slot }) => slot)).toEqual([1, 2, 1, 2]);
  expect(addTurns(four.slice(0, 3)).map(({ slot }) => slot)).toEqual([1, 2, 1, 2, 1]);
  expect(removeTurn(usual.turns, 0)).toHaveLength(2);
});

test('a speech of the history brings back its text, its voices and its mode', () => {
  const given = { mode: 'instruct', instruction: '小声', text: '嘘', voiceId1: 'anna' } as const;
  const doc = { ...usual, ...given, speechRate: 20 };
  const { text, historyExtra, refItems, ...sound } = seedSpeechInput(doc, []);
  const config = { subMode: 'standard', ...sound, ...historyExtra, refItems };
  applyHistory({ audioUrl: 'asset://a.mp3', config, text, autoGenerate: false, handled: true }, []);
  expect(seedSpeechDocument.read()).toEqual(doc);
  seedSpeechDocument.history.undo();
  expect(seedSpeechDocument.read().text).toBe('');
});

test('a speech of the history shows the tone in which it was spoken', () => {
  const { applyHistory: apply, document } = cosySpeech['cosyvoice-v3-flash'];
  const tone = { ...usualInstruct, mode: 'sceneAndEmotion', emotion: 'happy', scene: '新闻播报' } as const;
  const config = { subMode: 'instruct', instructText: systemInstruction('longanyang', tone) };
  apply({ config, text: '早', voiceName: 'longanyang', autoGenerate: false, handled: true });
  expect(document.read().instructChoice).toEqual(tone);
});

const voice: ReferenceItem = { id: 'anna', kind: 'voice', name: '安娜', speaker: 'anna' };
const sound: ReferenceItem = { id: 'rain', kind: 'audio', name: '雨', url: 'asset://rain.mp3' };

test('the text names its references by their order, in which they are sent', () => {
  const doc = {
    ...referenceDocument.read(),
    refItems: [sound, voice],
    text: `${voiceMention(voice)}说话，背景是${voiceMention(sound)}`,
  };
  const input = referenceInput(doc);
  expect(input.text).toBe('@音频2说话，背景是@音频1');
  expect(seedParams(input, ({ url }) => url).audioRefs).toEqual([
    { audioUrl: 'asset://rain.mp3' },
    { speaker: 'anna' },
  ]);

  const { historyExtra, refItems, text } = input;
  const config = { subMode: 'standard', refItems, ...historyExtra };
  applyToReferences({ config, text, autoGenerate: false, handled: true });
  expect(referenceInput(referenceDocument.read()).text).toBe(input.text);
  // As entries were written before they held references.
  applyToReferences({
    config: { voiceId: 'anna', refs: [{ name: '雨', url: 'asset://rain.mp3' }] },
    autoGenerate: false,
    handled: true,
  });
  const old = referenceDocument.read().refItems;
  expect(old.map(({ kind }) => kind)).toEqual(['voice', 'audio']);
  expect(Object.values(mentionMapOf(old))).toEqual(['@音频1', '@音频2']);
});

test('an order is refused before it costs anything', () => {
  const input = seedSpeechInput({ ...usual, text: '[:2]早[3:1]安' }, []);
  expect(checkSeedGeneration(input)).toBe(
    '时间戳「[:2]」没填开始时间；时间戳「[3:1]」的结束时间早于开始时间',
  );
  const picture = { id: 'sea', kind: 'image', name: '海', url: 'asset:sea' } as const;
  expect(checkSeedGeneration({ ...input, text: '@音频1说早', refItems: [picture] })).toContain('@音频1');
  const refItems = [1, 2, 3, 4].map(id => ({ ...voice, id: String(id) }));
  expect(checkSeedGeneration({ ...input, text: '早', refItems })).toContain('当前选中 4 条');
  expect(estimateSeconds('字'.repeat(500), 0)).toBeCloseTo(120);
  expect(estimateSeconds('字'.repeat(500), 100)).toBeCloseTo(60);
});

test('words come out of a subtitle; without any there are no times', () => {
  const words = [{ text: '早', start_time: 0, end_time: 180 }];
  expect(readTimestamps({ text: '早', sentences: [{ words }] }, 0.18)).toEqual({
    text: '早',
    timestamps: [{ word: '早', begin_time: 0, end_time: 180 }],
    duration: 180,
  });
  expect(readTimestamps(undefined, 1)).toBeUndefined();
});

test('what a voice is told, and which mode a speech was made in', () => {
  const happy = { ...usualInstruct, emotion: 'happy' };
  expect(systemInstruction('longanyang', happy)).toBe('你说话的情感是happy。');
  expect(systemInstruction('longanyang', { ...happy, mode: 'sceneAndEmotion' })).toBe(
    '你正在进行闲聊互动，你说话的情感是happy。',
  );
  expect(systemInstruction('unknown', happy)).toBe('');
  const entry = {
    provider: 'qwen',
    seg: 'flash',
    config: { subMode: 'instruct' },
  } as unknown as TtsHistoryEntry;
  expect(resolveHistorySubMode(entry)).toBe('instruct');
  expect(resolveHistorySubMode({ ...entry, provider: 'seed-audio' })).toBeNull();
});

test('another voice takes the chips of the last one away', () => {
  let doc = { text: `早${voiceMention(voice)}安`, voice: 'anna' };
  const document = {
    read: () => doc,
    change: (patch: object) => {
      doc = { ...doc, ...patch };
    },
    step: (_: string, change: () => void) => change(),
  };
  chooseVoice(document, null, { id: 'li', name: '李' });
  expect(doc).toEqual({ text: '早安', voice: 'li' });
});

test('references wait while those of the other kind are looked at, and undo goes back to them', () => {
  const { step, change, history } = referenceDocument;
  const input = () => referenceInput(referenceDocument.read());
  change({ refItems: [sound], text: `海边有${voiceMention(sound)}` });
  const before = input();
  step('切换参考类型', () => change({ mode: 'image-ref' }));
  expect(input()).toMatchObject({ mode: 'image-ref', refItems: [], text: '海边有' });
  expect(checkSeedGeneration(input())).toBe('请选择参考图');
  expect(addReference({ id: 'sea', kind: 'image', name: '海', url: 'asset:sea' })).toBe(true);
  expect(input().refItems.map(({ id }) => id)).toEqual(['sea']);
  history.undo();
  expect(input()).toEqual(before);
});

test('a speech belongs to whoever has ordered it, though another account is logged in when it is answered', async () => {
  stubSettingsStore();
  writeSetting(settingsKeys.accountId, 'a');
  const order = vi.fn(async (_kind, wish) => wish.send({}));
  const entry = { text: '早', voiceName: '', provider: 'qwen', seg: '', page: 'audio-gen' } as const;
  const made = await orderSpeech({ order } as unknown as OrderRun, '早', async () => {
    writeSetting(settingsKeys.accountId, 'b');
    return { result: { audioUrl: '' }, entry, file: { filename: '' } };
  });
  expect(made).toMatchObject({ entry: { ...entry, accountId: 'a' } });
});

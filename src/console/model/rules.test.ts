/*
 * Pins down the console's rules by example: which models and ratios are listed, which rows the
 * video settings offer, how settings read in one line, and how voices and lip-sync cuts are
 * bounded. Models are looked up in the catalogue by id and summaries start from the default
 * configuration, so a renamed model or a changed default fails here. The settings store is stubbed
 * once for the whole run, so what one test stores the next can read. The Kling voice service is
 * replaced by spies that answer once.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { beforeAll, expect, it, vi } from 'vitest';
import { type CatalogModel, getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { klingVoices } from '@/models/apiService/klingVoices';
import type { TaskType } from '@/models/contract/taskTypes';
import { availableModels } from './availableModels';
import { ratioGlyphSize, sortRatios } from './controls/ratios';
import { parseCustomSide } from './image/imageChoices';
import { holdTime, initialSettings, knownFaces, lipSyncLacks } from './lipSync/rules';
import { shortModelName } from './menu/labels';
import { summarizeAudioParams } from './speech/speechRules';
import { summarizeParams } from './summary';
import { createKlingVoice, loadKlingVoices, parseVoiceIds, withVoice } from './video/klingVoiceList';
import { videoChoices, withTiedSettings } from './video/videoChoices';

// The void drops what the stub returns, since vitest would take a function returned from beforeAll
// for its clean-up.
beforeAll(() => void stubSettingsStore());

/**
 * The cast vouches that the id is in the catalogue; nothing checks it here.
 */
const model = (id: string) => getCatalogModel(id) as CatalogModel;
const images = (image: number) => ({ image, video: 0, audio: 0 });

it('lists the older gateway’s videos by family, and shortens long names in the middle', () => {
  expect(
    availableModels('tavrel', 'VIDEO')
      .map(({ id }) => id)
      .join(' '),
  ).toMatch(/^veo31 veo31-promo grok-video-3 sora-2 sora-2-pro .* kling kling-omni$/);
  // Nineteen characters stay whole. Twenty are cut to the first 12 and the last 6 around an
  // ellipsis, which makes 19 again.
  expect(['a'.repeat(19), '0123456789abcdefghij'].map(shortModelName)).toEqual([
    'a'.repeat(19),
    '0123456789ab…efghij',
  ]);
});

it('draws and orders ratios, and holds custom sides', () => {
  // The longer side becomes 16 and spaces are ignored. 1:4 comes out 5 wide instead of the exact
  // 4, and a word or a zero side falls back to a square.
  const sizes = ['16:9', ' 9:16 ', '1:4', 'auto', '0:1'].map(value =>
    Object.values(ratioGlyphSize(value)).join('×'),
  );
  expect(sizes).toEqual(['16×9', '9×16', '5×16', '16×16', '16×16']);
  expect(sortRatios(['9:16', '3:4', '16:9', '1:1', '4:3', 'auto']).join(' ')).toBe(
    'auto 1:1 4:3 3:4 16:9 9:16',
  );
  // 300 is raised to 512, 99999 lowered to 4096, 1000.6 loses its fraction, and an empty input
  // gives 1024.
  expect(['300', '99999', '1000.6', '', '1001'].map(parseCustomSide)).toEqual([512, 4096, 1000, 1024, 1001]);
});

// The first two rows differ only in the task type: with one picture in both, it is IMG2VID that
// locks the ratio.
it.each<[string, TaskType, pictures: number, object]>([
  ['grok-video-3', 'TXT2VID', 1, { isRatioLocked: false }],
  ['grok-video-3', 'IMG2VID', 1, { isRatioLocked: true }],
  ['kling-v3', 'IMG2VID', 1, { isRatioLocked: true }],
  ['kling-v3-omni', 'IMG2VID', 1, { isRatioLocked: false, referenceVideoType: true, sound: true }],
  ['parlo-minimax-h3', 'IMG2VID', 1, { isRatioLocked: true }],
  ['parlo-seedance-2-5', 'IMG2VID', 1, { ratios: [], containsFace: true, referenceVideoType: false }],
  ['volcengine-seedance-2', 'IMG2VID', 1, { containsFace: false }],
  ['parlo-kling-pro', 'MOTION_CONTROL', 1, { durations: [], characterOrientation: true, sound: false }],
])('%s %s with %i pictures offers %j', (id, taskType, pictures, rows) => {
  // Matches a part of the result, so a row names just the offers it is about. An empty list in a
  // row still has to be empty.
  expect(videoChoices({ model: model(id), taskType, counts: images(pictures) })).toMatchObject(rows);
});

// On kling-v3 the tie works both ways: a size sets the mode and a mode sets the size. The last row
// shows a model without a tie.
it.each([
  ['kling-v3', { videoSize: '720P' }, { klingMode: 'std' }],
  ['kling-v3', { klingMode: 'pro' }, { videoSize: '1080P' }],
  ['MiniMax-Hailuo-02', { duration: 10 }, { videoSize: '768P' }],
  ['viduq3', { videoSize: '1080p' }, {}],
] as const)('%s ties %j to %j', (id, choice, tied) => {
  // Compares the whole patch, so a tied setting too many fails as well.
  expect(withTiedSettings({ model: model(id) }, choice)).toEqual({ ...choice, ...tied });
});

it('tells why a voice that was accepted did not come about', async () => {
  // A task id together with 'submitted' sends createKlingVoice into polling, so the refusal comes
  // from the second spy and not from the order.
  const accepted = { data: { task_id: 't', task_status: 'submitted' } };
  vi.spyOn(klingVoices, 'createKlingCustomVoice').mockResolvedValueOnce(accepted as never);
  vi.spyOn(klingVoices, 'pollKlingVoiceTask').mockResolvedValueOnce({ success: false, error: '音频太短' });
  const order = { apiKey: 'key', voiceName: '旁白', videoId: 'v' };
  expect(await createKlingVoice(order, () => {})).toEqual({ error: '创建音色失败: 音频太短' });
  // Has to follow the failed order: the empty list shows that nothing was remembered. Without a
  // key the account isn't asked.
  expect(await loadKlingVoices('')).toEqual([]);
});

it('takes two voices at most', () => {
  // Blank parts are dropped and a fullwidth comma doesn't separate. ' , ' isn't blank as a whole,
  // yet leaves no id, hence the other message.
  expect(['a, ,b', 'a，b', 'a,b,c', ' , '].map(parseVoiceIds)).toEqual([
    { ids: ['a', 'b'] },
    { ids: ['a，b'] },
    { error: '最多只能输入2个音色 ID' },
    { error: '请输入有效的音色 ID' },
  ]);
  expect(withVoice(['a', 'b'], 'c')).toEqual(['c', 'b']);
});

// With five sounds and a picture the picture still wins. Speech speed is 1.00 for one model and 1
// for another because only the first fixes its decimals.
it.each([
  ['parlo-minimax-speech-hd', {}, '睿智女士·开心·语速1.00'],
  ['parlo-minimax-voice-clone', {}, 'speech-02-hd·相似度0.7'],
  ['parlo-kling-tts', {}, 'genshin_klee2·中文·语速1'],
  ['parlo-seed-audio', { audio: 1 }, '参考音频×1·mp3·语速0'],
  ['parlo-seed-audio', { audio: 5, image: 1 }, '参考图·mp3·语速0'],
  ['suno_lyrics', {}, ''],
])('sums up %s with %j', (id, counts, summary) => {
  expect(summarizeAudioParams(id, defaultGenerationConfig, counts)).toBe(summary);
});

// Only the width is set in the second row, so the height of 1024 comes from the defaults. The
// title in the last row must stay out of the chip.
it.each([
  ['parlo-wan-image-2-7', {}, '默认尺寸'],
  ['parlo-wan-image-2-7', { enableCustomSize: true, customWidth: 512 }, '512×1024'],
  ['parlo-youchuan-v7', { youchuanChaos: 20 }, 'Auto · 混沌 20'],
  ['suno_music', { sunoTitle: '只有自定义才有标题' }, '灵感 · v3'],
])('the chip of %s with %j names all that is set', (id, settings, summary) => {
  const ctx = { model: model(id), taskType: null, counts: images(0) };
  expect(summarizeParams(ctx, { ...defaultGenerationConfig, ...settings })).toBe(summary);
});

it('holds the cut of a lip-sync inside its sound, and refuses one that ends before it starts', () => {
  // Lengths go in as seconds and come out as milliseconds. A start leaves two seconds before the
  // end (10 − 2 = 8), an end lies at two seconds or later, and a sound of 1.2 seconds gives 0
  // rather than a negative start.
  const held = [
    holdTime('soundStartTime', 9.5, 10),
    holdTime('soundEndTime', 1, 10),
    holdTime('soundStartTime', 1, 1.2),
  ];
  expect(held).toEqual([8000, 2000, 0]);
  const found = { videoUrl: '', sessionId: 's', faces: [], selectedFaceId: '0', foundAt: 0 };
  const task = {
    videoCount: 1,
    audioCount: 1,
    status: 'idle',
    choosesFace: true,
    found,
    settings: initialSettings(10),
  } as const;
  expect(lipSyncLacks(task)).toEqual([]);
  // Each time is within the sound by itself; only comparing the two shows that they are reversed.
  const settings = { ...task.settings, soundStartTime: 8000, soundEndTime: 2000 };
  expect(lipSyncLacks({ ...task, settings })).toEqual(['裁剪结束必须晚于裁剪开始']);
  expect(lipSyncLacks({ ...task, status: 'processing' })).toHaveLength(1);
});

it.each([
  ['the same film', 22, 'asset://film', true],
  ['another film', 22, 'asset://other', false],
  ['the next day', 24, 'asset://film', false],
])('faces that were found once: %s', (_, hours, videoUrl, isKnown) => {
  // Reckoned back from now, so that the age is 22 or 24 hours whenever the test runs. The limit
  // lies between the two.
  const foundAt = Date.now() - hours * 3_600_000;
  const kept = { videoUrl: 'asset://film', sessionId: 's', faces: [], selectedFaceId: '0', foundAt };
  expect(knownFaces(kept, videoUrl)).toBe(isKnown ? kept : undefined);
});
